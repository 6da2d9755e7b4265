#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "platform/Export.h"

namespace platform {

constexpr uint32_t fourCC(const char (&code)[5]) {
    return uint32_t(uint8_t(code[0])) << 24 | uint32_t(uint8_t(code[1])) << 16 |
           uint32_t(uint8_t(code[2])) << 8 | uint8_t(code[3]);
}

enum class PixelFormat : uint32_t {
    nv12Video = fourCC("420v"),
    nv12Full = fourCC("420f"),
    bgra = fourCC("BGRA"),
    p010Video = fourCC("x420"),  // ten bits in the high end of 16
    p010Full = fourCC("xf20"),
};

// What the numbers in a picture mean as colours: code points of ITU-T H.273, 2 where unknown.
struct ColorAttachments {
    int primaries = 2;
    int transfer = 2;
    int matrix = 2;
    int chromaLocation = 0;  // numbered as in FFmpeg: 1 left, 2 centre, 3 top left
    float gamma = 0;         // set only where the transfer function is a plain power

    bool operator==(const ColorAttachments&) const = default;
};

// One picture in memory that decoder, GPU and encoder pass on without copying it.
class PLATFORM_API PixelBuffer {
public:
    // Null for an empty size, or when memory runs out.
    static std::shared_ptr<PixelBuffer> create(PixelFormat format, int width, int height,
                                               size_t rowAlignment = 64);

    PixelFormat format() const { return format_; }
    int width() const { return width_; }
    int height() const { return height_; }
    bool fullRange() const;

    int planeCount() const { return planeCount_; }
    int planeHeight(int plane) const { return planes_[plane].height; }
    size_t bytesPerRow(int plane) const { return planes_[plane].bytesPerRow; }
    uint8_t* data(int plane) const { return memory_.get() + planes_[plane].offset; }

    ColorAttachments colors;

private:
    friend class PixelBufferPool;

    struct Plane {
        size_t offset = 0;
        size_t bytesPerRow = 0;
        int height = 0;
    };
    struct Free {
        void operator()(uint8_t* memory) const;
    };

    PixelBuffer() = default;
    static std::unique_ptr<PixelBuffer> make(PixelFormat, int width, int height, size_t alignment);

    PixelFormat format_ = PixelFormat::bgra;
    int width_ = 0;
    int height_ = 0;
    int planeCount_ = 0;
    std::array<Plane, 2> planes_;
    std::unique_ptr<uint8_t, Free> memory_;
};

}  // namespace platform
