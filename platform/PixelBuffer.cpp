/*
 * Lays out the planes of a picture in one block of memory, owned by the buffer. Both ways to
 * create one go through make, which returns null for sides out of range or when memory runs out.
 */
#include "platform/PixelBuffer.h"

#include <algorithm>
#include <cstdlib>

namespace platform {

namespace {

constexpr int kLargestSide = 1 << 15;

// Works for any alignment above 0, not just powers of two: 100 aligned to 48 gives 144.
size_t alignUp(size_t value, size_t alignment) {
    return (value + alignment - 1) / alignment * alignment;
}

}  // namespace

void PixelBuffer::Free::operator()(uint8_t* memory) const {
    std::free(memory);
}

std::unique_ptr<PixelBuffer> PixelBuffer::make(PixelFormat format, int width, int height,
                                               size_t alignment) {
    if (width <= 0 || height <= 0 || width > kLargestSide || height > kLargestSide) return nullptr;

    std::unique_ptr<PixelBuffer> buffer(new PixelBuffer);
    buffer->format_ = format;
    buffer->width_ = width;
    buffer->height_ = height;

    alignment = std::max<size_t>(alignment, 1);
    size_t size = 0;
    // Planes are added in order, each behind the last. For NV12 of 1920 × 1080 with rows aligned
    // to 256, rows take 2048 bytes, the colours start at 2048 × 1080 = 2,211,840 and the size ends
    // at 3,317,760.
    auto addPlane = [&](size_t rowBytes, int rows) {
        Plane& plane = buffer->planes_[buffer->planeCount_++];
        plane = {alignUp(size, 64), alignUp(rowBytes, alignment), rows};
        size = plane.offset + plane.bytesPerRow * rows;
    };
    if (format == PixelFormat::bgra) {
        addPlane(size_t(width) * 4, height);
    } else {
        const bool deep = format == PixelFormat::p010Video || format == PixelFormat::p010Full;
        const size_t sampleBytes = deep ? 2 : 1;
        addPlane(width * sampleBytes, height);
        // Colours come in pairs at half the resolution, rounded up: a picture of 5 × 5 has 3 rows
        // of 6 samples.
        addPlane((width + 1) / 2 * 2 * sampleBytes, (height + 1) / 2);
    }
    // Vector code may read a few bytes past the last row.
    buffer->memory_.reset(static_cast<uint8_t*>(std::aligned_alloc(64, alignUp(size + 64, 64))));
    return buffer->memory_ ? std::move(buffer) : nullptr;
}

std::shared_ptr<PixelBuffer> PixelBuffer::create(PixelFormat format, int width, int height,
                                                 size_t rowAlignment) {
    return make(format, width, height, rowAlignment);
}

// BGRA counts as full range too.
bool PixelBuffer::fullRange() const {
    return format_ != PixelFormat::nv12Video && format_ != PixelFormat::p010Video;
}

}  // namespace platform
