#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {

// Holds what a fast drag asks for while an earlier seek is still being shown: at most two targets
// that lie 100 ms apart, and the newest request since. Times are microseconds, arrivals those
// of the monotonic clock.
class SeekEventMgr {
public:
    void pushSeekEvent(int64_t target, int64_t arrival = av_gettime_relative());
    std::optional<int64_t> getSeekEvent();  // the next one to issue, if any
    std::optional<int64_t> pushAndGetSeekEvent(int64_t target,
                                               int64_t arrival = av_gettime_relative());
    bool hasSeekEvent() const;
    void clearEvent();

    // The newest target that is held, else the time itself: what a position display should show.
    int64_t adjustPlayTime(int64_t time) const;

private:
    struct SeekEvent {
        int64_t target;
        int64_t arrival;
    };

    void pushLocked(const SeekEvent& event);
    std::optional<int64_t> getLocked();

    mutable std::mutex mutex_;
    std::deque<int64_t> queued_;
    int64_t lastQueuedTime_ = 0;
    std::optional<SeekEvent> pending_;  // came within 100 ms of the last queued one
};

}  // namespace duzevuzuve
