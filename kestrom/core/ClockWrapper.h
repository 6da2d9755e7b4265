#pragma once

#include <cstdint>
#include <mutex>

#include "kestrom/core/PlayPeriod.h"

namespace duzevuzuve {

enum AudioDevceStatus : int32_t { kAudioPlaying = 0, kAudioPaused = 1, kAudioStopped = 2 };

// The playback clock: audio writes it, video reads it. The audible position follows the written
// audio less the device's latency and runs on with the monotonic clock between two writes, but
// never past the newest write and never backwards within a play period.
class ClockWrapper {
public:
    // Control thread: a seek or an export begins. The returned serial is the seek's id.
    PlayPeriod updateLastPlayPeriod(int64_t startUs);

    // Audio thread.
    void setOutPoint(const PlayPoint& point);  // what has just been handed to the device
    void setLatency(int64_t us);
    void setStatus(AudioDevceStatus status);
    AudioDevceStatus getStatus() const;

    // Any thread: what is audible now.
    int64_t getPtsUs();
    void getRealOutPoint(PlayPoint& point);
    // The target of the newest seek until audio has reached it, then what is audible.
    int64_t getPtsUsConsiderLastPeriod();
    int64_t getRealOutPointAndPtsUsConsiderLastPeriod(PlayPoint& point);

private:
    void advanceLocked();

    mutable std::mutex mutex_;
    PlayPeriod lastPeriod_;
    PlayPoint outPoint_;
    int64_t outTime_ = 0;  // monotonic, as is calculatedTime_
    int64_t latency_ = 0;
    PlayPoint calculated_;
    int64_t calculatedTime_ = 0;
    AudioDevceStatus status_ = kAudioStopped;
};

}  // namespace duzevuzuve
