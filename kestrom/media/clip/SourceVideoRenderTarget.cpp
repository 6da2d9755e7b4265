/*
 * Chooses the picture to show at a point in time from two images: the current one and a pending
 * one that isn't due yet. beginUpdate promotes the pending image and tells by the status whether
 * more are needed, update takes in new images, and endUpdate settles the end of the stream.
 * updateImage sets a single image instead.
 */
#include "kestrom/media/clip/SourceVideoRenderTarget.h"

#include "kestrom/media/filter/VideoStreamFpsLimiter.h"

namespace duzevuzuve {
namespace {

bool isDue(int64_t frameTime, int64_t pointTime) {
    return pointTime + kShownEarlyUs >= frameTime;
}

}  // namespace

void SourceVideoRenderTarget::beginUpdate(const PlayPoint& point) {
    if (!samePeriod(point.period)) {
        // The old images stay, so there is still a picture until the new period brings one.
        status = MediaRenderStatus::kBehind;
        return;
    }
    const int64_t time = point.getPtsUs();
    // Copied before the next line may move pending_ away. With images at 0 and 40000, time 20000
    // needs no more, while time 40000 asks for another.
    const ImagePtr newest = pending_ ? pending_ : current_;
    if (pending_ && (!current_ || isDue(pending_->getPts(), time))) current_ = std::move(pending_);
    status = newest && time < newest->getPts() ? MediaRenderStatus::kRendered
                                               : MediaRenderStatus::kNotReady;
}

bool SourceVideoRenderTarget::update(const PlayPoint& point, ImagePtr image) {
    const int64_t time = point.getPtsUs();
    if (current_ && !isDue(image->getPts(), time) && samePeriod(point.period)) {
        status = MediaRenderStatus::kRendered;
        // There is room for one early image; a second is refused.
        if (pending_) return false;
        pending_ = std::move(image);
        return true;
    }
    // A first image, or one of a new period, becomes current even when it lies ahead.
    status = image->getPts() > time ? MediaRenderStatus::kRendered : MediaRenderStatus::kNotReady;
    period = point.period;
    current_ = std::move(image);
    pending_.reset();
    return true;
}

void SourceVideoRenderTarget::endUpdate(const PlayPoint& point, bool complete) {
    if (!complete) return;
    if (!samePeriod(point.period)) {
        current_.reset();
        pending_.reset();
        period = point.period;
    }
    // A pending image is still to be shown, so the end has to wait for it.
    if (!pending_) status = MediaRenderStatus::kEndOfStream;
}

void SourceVideoRenderTarget::updateImage(const PlayPoint& point,
                                          const std::shared_ptr<Oriel::UxAVFrameImage>& image) {
    if (current_ && !needUpdate(point)) return;
    clear();
    period = point.period;
    // Set after clear(), which leaves kEmpty behind.
    status = MediaRenderStatus::kEndOfStream;
    if (image) current_ = std::make_shared<Oriel::UxImageHolder>(image);
}

void SourceVideoRenderTarget::clear() {
    current_.reset();
    pending_.reset();
    status = MediaRenderStatus::kEmpty;
}

}  // namespace duzevuzuve
