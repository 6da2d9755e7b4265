/*
 * Maps a play point to a place in the source through the base class and lets the subclass fill the
 * target. The setters ignore equal values; otherwise they raise the generation after the change,
 * under lock_, so a reader that sees the new number and then takes the lock gets the new
 * attributes.
 */
#include "kestrom/source/SourceVideoRender.h"

#include <mutex>

namespace duzevuzuve {

MediaRenderStatus SourceVideoRender::updateVideoTargetWithAutoCtl(const PlayPoint& point,
                                                                  SourceVideoRenderTarget& target) {
    PlayPoint sourcePoint;
    const auto status = checkStreamStatusOnRenderThread(point, 0, &sourcePoint);
    // sourcePoint is filled in only for kRendered. lock_ is free again here, so
    // updateVideoTarget() may read the attributes.
    if (status != MediaRenderStatus::kRendered) return target.status = status;
    updateVideoTarget(sourcePoint, target);
    return target.status;
}

void SourceVideoRender::setVideoOutSize(KGL::Extent2D size) {
    std::lock_guard lock(lock_);
    if (size == attribute_.outSize) return;
    attribute_.outSize = size;
    ++attributeGeneration_;
    onUpdateAttributeLocked(AttributeName::kVideoOutSize);
}

void SourceVideoRender::setVideoOutRate(int rate) {
    std::lock_guard lock(lock_);
    if (rate == attribute_.outRate) return;
    attribute_.outRate = rate;
    ++attributeGeneration_;
}

void SourceVideoRender::switchDecoder(bool soft, int threads) {
    std::lock_guard lock(lock_);
    if (soft == attribute_.softDecode && threads == attribute_.decoderThreads) return;
    attribute_.softDecode = soft;
    attribute_.decoderThreads = threads;
    ++attributeGeneration_;
}

SourceVideoRenderAttribute SourceVideoRender::getRenderAttribute() const {
    std::shared_lock lock(lock_);
    return attribute_;
}

}  // namespace duzevuzuve
