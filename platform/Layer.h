#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/Export.h"

namespace platform {

struct Size {
    double width = 0;
    double height = 0;

    bool operator==(const Size&) const = default;
};

// One presented picture, in RGBA. Rows are stored bottom first, as the GPU hands them over.
struct LayerPicture {
    int width = 0;
    int height = 0;
    std::vector<uint8_t> rgba;

    const uint8_t* rowFromTop(int y) const {
        return rgba.data() + size_t(height - 1 - y) * width * 4;
    }
};

// The piece of screen that the GPU draws into. The main thread sizes it, a render thread presents.
class PLATFORM_API Layer {
public:
    void setSize(Size points);
    void setScale(double pixelsPerPoint);
    Size size() const;
    double scale() const;
    int pixelWidth() const;
    int pixelHeight() const;

    // A picture to fill and then present; its memory is that of an earlier one.
    std::shared_ptr<LayerPicture> nextPicture(int width, int height);
    void present(std::shared_ptr<LayerPicture> picture);

    // Null until something was presented.
    std::shared_ptr<const LayerPicture> presentedPicture() const;
    uint64_t presentedCount() const;

private:
    mutable std::mutex mutex_;
    Size size_;
    double scale_ = 1;
    std::shared_ptr<LayerPicture> presented_;
    mutable bool taken_ = false;  // by a reader
    std::shared_ptr<LayerPicture> spare_;
    uint64_t presentedCount_ = 0;
};

}  // namespace platform
