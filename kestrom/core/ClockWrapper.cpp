/*
 * Estimates the audible position from the newest write, the time of that write and the latency.
 * The audio side sets these under one mutex, and the reading methods call advanceLocked(), which
 * moves the stored position up to the present before it is returned. The period of the newest seek
 * is kept apart, so that readers can tell whether audio has reached it.
 */
#include "kestrom/core/ClockWrapper.h"

#include <algorithm>

extern "C" {
#include <libavutil/log.h>
#include <libavutil/time.h>
}

namespace duzevuzuve {

PlayPeriod ClockWrapper::updateLastPlayPeriod(int64_t startUs) {
    std::lock_guard lock(mutex_);
    lastPeriod_.startNewPeriod(startUs);
    return lastPeriod_;
}

void ClockWrapper::setOutPoint(const PlayPoint& point) {
    std::lock_guard lock(mutex_);
    advanceLocked();  // first: time in which there was nothing left to hear is over
    if (outPoint_.period.equal(point.period)) {
        // Within a period only the written offset changes; the audible position is left to
        // advanceLocked(), so it doesn't jump to the write.
        outPoint_.offset = std::max<int64_t>(0, point.getPtsUs() - outPoint_.period.start);
    } else {
        outPoint_ = calculated_ = point;
    }
    outTime_ = av_gettime_relative();
}

void ClockWrapper::setLatency(int64_t us) {
    std::lock_guard lock(mutex_);
    latency_ = us;
}

void ClockWrapper::setStatus(AudioDevceStatus status) {
    std::lock_guard lock(mutex_);
    const bool wasPlaying = status_ == kAudioPlaying;
    const bool plays = status == kAudioPlaying;
    if (wasPlaying && !plays) {
        // This must come before the status changes, because advanceLocked() does not move the
        // position unless it is playing.
        advanceLocked();
        av_log(nullptr, AV_LOG_INFO, "ClockWrapper pause at %f\n", calculated_.getPtsUs() / 1e6);
    }
    if (!wasPlaying && plays && outPoint_.period.valid()) {
        // As if the newest write had been made just so long ago that the paused position is due.
        const int64_t ahead = std::max<int64_t>(0, outPoint_.offset - calculated_.offset);
        const int64_t now = av_gettime_relative();
        // If 100 ms are still unheard and the latency is 150 ms, the write is dated 50 ms back,
        // which makes exactly the paused position due now.
        outTime_ = now + std::min<int64_t>(0, ahead - latency_);
        // Otherwise the whole pause would count as time played.
        calculatedTime_ = now;
    }
    status_ = status;
    if (!wasPlaying && plays) {
        advanceLocked();
        av_log(nullptr, AV_LOG_INFO, "ClockWrapper start at %f\n", calculated_.getPtsUs() / 1e6);
    }
}

AudioDevceStatus ClockWrapper::getStatus() const {
    std::lock_guard lock(mutex_);
    return status_;
}

int64_t ClockWrapper::getPtsUs() {
    std::lock_guard lock(mutex_);
    advanceLocked();
    return calculated_.getPtsUs();
}

void ClockWrapper::getRealOutPoint(PlayPoint& point) {
    std::lock_guard lock(mutex_);
    advanceLocked();
    point = calculated_;
}

int64_t ClockWrapper::getPtsUsConsiderLastPeriod() {
    PlayPoint point;
    return getRealOutPointAndPtsUsConsiderLastPeriod(point);
}

int64_t ClockWrapper::getRealOutPointAndPtsUsConsiderLastPeriod(PlayPoint& point) {
    std::lock_guard lock(mutex_);
    advanceLocked();
    point = calculated_;
    // While the written audio belongs to another period than the newest seek, the seek's target is
    // reported.
    return outPoint_.period.equal(lastPeriod_) ? calculated_.getPtsUs() : lastPeriod_.start;
}

void ClockWrapper::advanceLocked() {
    if (!outPoint_.period.valid()) return;
    if (!calculated_.period.equal(outPoint_.period)) calculated_ = outPoint_;
    if (status_ != kAudioPlaying) return;

    const int64_t now = av_gettime_relative();
    // The first call has no earlier time to measure from, so it adds nothing.
    const int64_t step = calculatedTime_ == 0 ? 0 : std::max<int64_t>(0, now - calculatedTime_);
    calculatedTime_ = now;

    // What was written at outTime_ is heard one latency later.
    const int64_t heard = outPoint_.offset + std::min(now - outTime_, latency_) - latency_;
    // With 500 ms written 40 ms ago and a latency of 100 ms, 440 ms are heard. If the position is
    // already 450 ms, it doesn't drop back but runs on with the clock, up to 500 ms at most.
    const int64_t runOn = std::min(calculated_.offset + step, outPoint_.offset);
    calculated_.offset = heard > calculated_.offset ? heard : std::max(runOn, calculated_.offset);
}

}  // namespace duzevuzuve
