#include "kestrom/media/filter/VideoStreamFpsLimiter.h"

#include <algorithm>

namespace duzevuzuve {

int64_t VideoStreamFpsLimiter::slots(int64_t count) const {
    return fps_ ? count * 1000000 / fps_ : 0;
}

void VideoStreamFpsLimiter::setFps(int fps) {
    fps = std::max(fps, 8);
    if (fps == fps_) return;
    if (firstPts_ != AV_NOPTS_VALUE) {
        firstPts_ = std::min(firstPts_ + slots(std::max<int64_t>(nextSlot_, 1) - 1), lastPts_);
        nextSlot_ = 1;
    }
    av_log(nullptr, AV_LOG_INFO, "setFPS %d -> %d\n", fps_, fps);
    fps_ = fps;
}

void VideoStreamFpsLimiter::reset() {
    firstPts_ = lastPts_ = AV_NOPTS_VALUE;
    nextSlot_ = 0;
    packetTimes_.clear();
}

bool VideoStreamFpsLimiter::pass(const AVFrame* frame) {
    const int64_t pts = frame->pts;
    if (pts == AV_NOPTS_VALUE) return true;
    if (!isDue(pts)) return false;
    if (firstPts_ == AV_NOPTS_VALUE) firstPts_ = pts;
    lastPts_ = pts;
    nextSlot_ = std::max(nextSlot_, (pts - firstPts_) * fps_ / 1000000) + 1;
    packetTimes_.erase(packetTimes_.begin(), packetTimes_.lower_bound(pts));
    return true;
}

bool VideoStreamFpsLimiter::isDue(int64_t pts) const {
    if (firstPts_ == AV_NOPTS_VALUE) return true;
    const int64_t nextSlot = firstPts_ + slots(nextSlot_);
    if (pts >= nextSlot) return true;

    // An early frame passes only when no later one fits the slot and it isn't too close to others.
    const int64_t fastest = std::min(fps_ * 7 / 2, 180);
    const int64_t spacing = slots(1) - (fastest ? 1000000 / fastest : 0);
    const auto later = packetTimes_.upper_bound(pts);
    if (later != packetTimes_.end()) {
        if (*later < nextSlot) return false;
        if (*later - pts >= spacing) return true;
    }
    return pts - lastPts_ >= spacing;
}

}  // namespace duzevuzuve
