/*
 * Counts rendered frames in windows that close after more than a second and at least validFps_
 * frames; a pause or the first playing frame starts a new one.
 */
#include "kestrom/playback/RateCalculator.h"

#include <algorithm>
#include <cmath>

extern "C" {
#include <libavutil/log.h>
}

namespace duzevuzuve {

void RateCalculator::notifyRender(bool playing, int64_t nowUs) {
    if (!playing || !active_) {
        active_ = playing;
        windowStart_ = nowUs;
        frameCount_ = 0;
        return;
    }
    const int64_t elapsed = nowUs - windowStart_;
    if (++frameCount_ < validFps_ || elapsed <= 1000000) return;
    // With validFps_ at 30 and a frame every 40000 us, the window closes at 1200000 us with 30
    // frames: realFps_ is 25, validFps_ 26.
    realFps_ = int(std::round(float(frameCount_) * 1000000.0F / float(elapsed)));
    validFps_ = std::clamp(realFps_, 7, 59) + 1;
    windowStart_ = nowUs;
    frameCount_ = 0;
    av_log(nullptr, AV_LOG_INFO, "RateCalculator  RealFPS:%d, validFPS:%d\n", realFps_, validFps_);
}

}  // namespace duzevuzuve
