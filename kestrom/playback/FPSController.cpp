/*
 * Tells how long it is until the next picture is due, in microseconds after the last
 * updateRenderTime().
 */
#include "kestrom/playback/FPSController.h"

extern "C" {
#include <libavutil/log.h>
#include <libavutil/time.h>
}

namespace duzevuzuve {

void FPSController::setOutputFPS(int fps) {
    outputFps_ = fps;
    av_log(nullptr, AV_LOG_INFO, "setOutputFPS %d\n", fps);
}

void FPSController::updateRenderTime() {
    lastRenderTime_ = av_gettime_relative();
}

int64_t FPSController::checkNextRenderTime() const {
    // 30 pictures a second give 33333; without a rate the next one is due at once. A negative
    // result means late.
    const int64_t period = outputFps_ > 0 ? 1000000 / outputFps_ : 0;
    return lastRenderTime_ + period - av_gettime_relative();
}

}  // namespace duzevuzuve
