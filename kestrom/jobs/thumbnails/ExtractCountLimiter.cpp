/*
 * Hands out a limited number of rights in the order of the requests, with a list as the queue and
 * one condition variable for all who wait. A request waits until it is in front and a right is
 * free; the destructor of the right gives it back.
 */
#include "kestrom/jobs/thumbnails/ExtractCountLimiter.h"

#include <algorithm>

namespace duzevuzuve {

ExtractRightOwer::~ExtractRightOwer() {
    limiter_.releaseExtractRight();
}

std::unique_ptr<ExtractRightOwer> ExtractCountLimiter::requestExtractRight(
    const std::function<bool()>& cancel) {
    std::unique_lock lock(mutex_);
    const auto place = waiting_.insert(waiting_.end(), std::this_thread::get_id());
    bool cancelled = false;
    changed_.wait(lock, [&] {
        // Called with the mutex held, so cancel() must not call the limiter.
        cancelled = cancel();
        return cancelled || (given_ < maxCount_ && place == waiting_.begin());
    });
    waiting_.erase(place);
    if (!cancelled) ++given_;
    changed_.notify_all();  // the next one may be in front now
    return cancelled ? nullptr : std::make_unique<ExtractRightOwer>(*this);
}

void ExtractCountLimiter::releaseExtractRight() {
    std::lock_guard lock(mutex_);
    --given_;
    changed_.notify_all();
}

void ExtractCountLimiter::wake() {
    // Without the lock the notice could fall between a waiter's check of cancel() and its sleep,
    // and be lost.
    std::lock_guard lock(mutex_);
    changed_.notify_all();
}

void ExtractCountLimiter::setMaxCount(int count) {
    std::lock_guard lock(mutex_);
    maxCount_ = std::max(count, 1);
    changed_.notify_all();
}

}  // namespace duzevuzuve
