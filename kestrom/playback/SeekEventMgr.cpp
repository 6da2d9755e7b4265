#include "kestrom/playback/SeekEventMgr.h"

#include <utility>

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {

void SeekEventMgr::pushSeekEvent(int64_t target) {
    std::lock_guard lock(mutex_);
    pushLocked(target);
}

std::optional<int64_t> SeekEventMgr::getSeekEvent() {
    std::lock_guard lock(mutex_);
    return getLocked();
}

std::optional<int64_t> SeekEventMgr::pushAndGetSeekEvent(int64_t target) {
    std::lock_guard lock(mutex_);
    pushLocked(target);
    return getLocked();
}

void SeekEventMgr::pushLocked(int64_t target) {
    const int64_t now = av_gettime_relative();
    if (now - lastQueuedTime_ < 100000) {
        pending_ = {target, now};
        return;
    }
    pending_.reset();
    queued_.push_back(target);
    lastQueuedTime_ = now;
    if (queued_.size() > 2) queued_.pop_front();
}

std::optional<int64_t> SeekEventMgr::getLocked() {
    if (!queued_.empty()) {
        const int64_t target = queued_.front();
        queued_.pop_front();
        return target;
    }
    if (!pending_) return std::nullopt;
    lastQueuedTime_ = pending_->arrival;
    return std::exchange(pending_, std::nullopt)->target;
}

bool SeekEventMgr::hasSeekEvent() const {
    std::lock_guard lock(mutex_);
    return !queued_.empty() || pending_;
}

void SeekEventMgr::clearEvent() {
    std::lock_guard lock(mutex_);
    queued_.clear();
    pending_.reset();
}

int64_t SeekEventMgr::adjustPlayTime(int64_t time) const {
    std::lock_guard lock(mutex_);
    if (pending_) return pending_->target;
    return queued_.empty() ? time : queued_.back();
}

}  // namespace duzevuzuve
