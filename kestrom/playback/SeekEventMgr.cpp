/*
 * Thins out seek requests: those at least 100000 apart are queued, and closer ones share a single
 * pending slot in which the newest wins. Readers get the queued targets first, then the pending
 * one. One mutex guards everything, and the Locked functions expect it to be held.
 */
#include "kestrom/playback/SeekEventMgr.h"

#include <utility>

namespace duzevuzuve {

void SeekEventMgr::pushSeekEvent(int64_t target, int64_t arrival) {
    std::lock_guard lock(mutex_);
    pushLocked({target, arrival});
}

std::optional<int64_t> SeekEventMgr::getSeekEvent() {
    std::lock_guard lock(mutex_);
    return getLocked();
}

std::optional<int64_t> SeekEventMgr::pushAndGetSeekEvent(int64_t target, int64_t arrival) {
    std::lock_guard lock(mutex_);
    pushLocked({target, arrival});
    return getLocked();
}

void SeekEventMgr::pushLocked(const SeekEvent& event) {
    // After one queued at 1000000, those at 1040000 and 1080000 leave only the second pending; one
    // at 1100000 discards it and is queued.
    if (event.arrival - lastQueuedTime_ < 100000) {
        pending_ = event;
        return;
    }
    pending_.reset();
    queued_.push_back(event.target);
    lastQueuedTime_ = event.arrival;
    if (queued_.size() > 2) queued_.pop_front();
}

std::optional<int64_t> SeekEventMgr::getLocked() {
    if (!queued_.empty()) {
        const int64_t target = queued_.front();
        queued_.pop_front();
        return target;
    }
    if (!pending_) return std::nullopt;
    // Taking the pending seek counts as queueing it, so the spacing restarts from its arrival.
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
    // Queueing clears the slot, so a pending target is newer than all queued ones.
    if (pending_) return pending_->target;
    return queued_.empty() ? time : queued_.back();
}

}  // namespace duzevuzuve
