#include "platform/PixelBufferPool.h"

#include <mutex>
#include <vector>

namespace platform {

struct PixelBufferPool::Idle {
    std::mutex mutex;
    std::vector<std::unique_ptr<PixelBuffer>> buffers;
};

PixelBufferPool::PixelBufferPool(PixelFormat format, int width, int height, size_t rowAlignment)
    : format_(format),
      width_(width),
      height_(height),
      rowAlignment_(rowAlignment),
      idle_(std::make_shared<Idle>()) {}

std::shared_ptr<PixelBuffer> PixelBufferPool::createPixelBuffer() {
    std::unique_ptr<PixelBuffer> buffer;
    {
        std::lock_guard lock(idle_->mutex);
        if (!idle_->buffers.empty()) {
            buffer = std::move(idle_->buffers.back());
            idle_->buffers.pop_back();
        }
    }
    if (!buffer) buffer = PixelBuffer::make(format_, width_, height_, rowAlignment_);
    if (!buffer) return nullptr;

    return {buffer.release(), [idle = std::weak_ptr(idle_)](PixelBuffer* released) {
                std::unique_ptr<PixelBuffer> owned(released);
                if (auto pool = idle.lock()) {
                    std::lock_guard lock(pool->mutex);
                    pool->buffers.push_back(std::move(owned));
                }
            }};
}

}  // namespace platform
