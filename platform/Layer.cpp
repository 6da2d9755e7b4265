/*
 * Passes pictures from the thread that renders to those that read, with one mutex over all of the
 * state. A picture goes from nextPicture to present, and once another replaces it, it becomes the
 * spare that nextPicture hands out again.
 */
#include "platform/Layer.h"

#include <utility>

namespace platform {

void Layer::setSize(Size points) {
    std::lock_guard lock(mutex_);
    size_ = points;
}

void Layer::setScale(double pixelsPerPoint) {
    std::lock_guard lock(mutex_);
    scale_ = pixelsPerPoint;
}

Size Layer::size() const {
    std::lock_guard lock(mutex_);
    return size_;
}

double Layer::scale() const {
    std::lock_guard lock(mutex_);
    return scale_;
}

int Layer::pixelWidth() const {
    std::lock_guard lock(mutex_);
    return int(size_.width * scale_);
}

int Layer::pixelHeight() const {
    std::lock_guard lock(mutex_);
    return int(size_.height * scale_);
}

std::shared_ptr<LayerPicture> Layer::nextPicture(int width, int height) {
    std::shared_ptr<LayerPicture> picture;
    {
        std::lock_guard lock(mutex_);
        // Moved out under the lock, so that two callers never fill the same picture. A reused one
        // still has its old pixels.
        picture = std::exchange(spare_, nullptr);
    }
    if (!picture) picture = std::make_shared<LayerPicture>();
    picture->width = width;
    picture->height = height;
    picture->rgba.resize(size_t(width) * height * 4);
    return picture;
}

void Layer::present(std::shared_ptr<LayerPicture> picture) {
    std::lock_guard lock(mutex_);
    // From here on the parameter holds the picture shown before, which taken_ still refers to; the
    // exchange below clears the flag for the new one.
    std::swap(presented_, picture);
    // What a reader took is the reader's: nobody tells when it has done with it.
    spare_ = std::exchange(taken_, false) ? nullptr : std::move(picture);
    ++presentedCount_;
}

std::shared_ptr<const LayerPicture> Layer::presentedPicture() const {
    std::lock_guard lock(mutex_);
    taken_ = true;
    return presented_;
}

uint64_t Layer::presentedCount() const {
    std::lock_guard lock(mutex_);
    return presentedCount_;
}

}  // namespace platform
