/*
 * Thins out a stream by comparing each frame with the next time announced after it. pass() keeps a
 * frame if that next one belongs to a later drawing, then forgets the times up to its own.
 */
#include "kestrom/media/filter/VideoStreamFpsLimiter.h"

#include <algorithm>
#include <utility>

namespace duzevuzuve {

void VideoStreamFpsLimiter::setFps(int fps) {
    if (fps > 0) fps = std::max(fps, 8);
    if (fps == fps_) return;
    av_log(nullptr, AV_LOG_INFO, "setFPS %d -> %d\n", fps_, fps);
    fps_ = fps;
    firstDrawn_ = AV_NOPTS_VALUE;
}

void VideoStreamFpsLimiter::reset(int64_t target) {
    firstDrawn_ = target;
    isFirst_ = true;
    packetTimes_.clear();
}

bool VideoStreamFpsLimiter::pass(const AVFrame* frame) {
    const int64_t pts = frame->pts;
    if (pts == AV_NOPTS_VALUE || fps_ == 0) return true;
    const auto next = packetTimes_.upper_bound(pts);
    const bool first = std::exchange(isFirst_, false) || firstDrawn_ == AV_NOPTS_VALUE;
    if (firstDrawn_ == AV_NOPTS_VALUE) firstDrawn_ = pts;
    const bool newest = first || next == packetTimes_.end() || countDrawn(pts) < countDrawn(*next);
    packetTimes_.erase(packetTimes_.begin(), next);
    return newest;
}

// How many frames are drawn before one of that time may be shown.
int64_t VideoStreamFpsLimiter::countDrawn(int64_t time) const {
    const int64_t elapsed = std::max<int64_t>(time - kShownEarlyUs - firstDrawn_, 0);
    // Rounds up: at 10 fps from 0, the times 66666 and 100000 both give 1, so the first is
    // dropped; 133333 gives 2, so 100000 passes.
    return (elapsed * fps_ + 999999) / 1000000;
}

}  // namespace duzevuzuve
