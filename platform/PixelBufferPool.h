#pragma once

#include <memory>

#include "platform/PixelBuffer.h"

namespace platform {

// Pixel buffers of one size and format that come back for the next picture when their last user
// lets go. Any thread; buffers may outlive their pool.
class PixelBufferPool {
public:
    PixelBufferPool(PixelFormat format, int width, int height, size_t rowAlignment = 64);

    // Its contents and colours are those of an earlier picture. Null when none can be made.
    std::shared_ptr<PixelBuffer> createPixelBuffer();

private:
    struct Idle;

    PixelFormat format_;
    int width_;
    int height_;
    size_t rowAlignment_;
    std::shared_ptr<Idle> idle_;
};

}  // namespace platform
