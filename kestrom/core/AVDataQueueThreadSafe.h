#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>

#include "kestrom/core/AVDataQueue.h"
#include "kestrom/core/MediaRenderState.h"
#include "kestrom/core/PlayPeriod.h"

// Hands elements of one play period from thread to thread. A newer period empties the queue, and
// what still arrives for an older one is refused. Each wait is a single one up to the time-out:
// callers loop until they get what they want or are told to quit.
template <class T, class Queue = AVDataQueue<T>>
class AVDataQueueThreadSafe {
public:
    using Ptr = typename Queue::Ptr;
    using Status = duzevuzuve::MediaRenderStatus;

    AVDataQueueThreadSafe(int capacity, int64_t waitUs) : capacity_(capacity), wait_(waitUs) {}

    // Producer. Pushing itself has no limit; ask first.
    bool waitUtilCanPush() {
        std::unique_lock lock(mutex_);
        if (queue_.count() >= capacity_) changed_.wait_for(lock, wait_);
        return queue_.count() < capacity_;
    }
    // True when queued; a refused element stays with the caller. An empty one only begins the
    // period.
    bool pushSafe(Ptr&& item, const PlayPeriod& period) {
        return pushElement(std::move(item), item != nullptr, period);
    }
    // Moves only the contents; the caller keeps the emptied element.
    bool pushSafe(T* item, const PlayPeriod& period) {
        return pushElement(item, item != nullptr, period);
    }
    void signalEOF(const PlayPeriod& period) {
        std::lock_guard lock(mutex_);
        if (!period_.current.equalThan(period)) queue_.clear();
        if (period.equalThan(period_.current)) {
            period_.current = period;
            period_.signalEOF();
        }
        changed_.notify_all();
    }

    // Consumer of whatever period the queue is in.
    Ptr popSafe(PlayPeriod& period, Status& status, bool wait) {
        std::unique_lock lock(mutex_);
        if (wait && queue_.empty()) changed_.wait_for(lock, wait_);
        period = period_.current;
        return popLocked(status);
    }
    // Consumer that wants one period. Contents of an older one are dropped.
    Ptr popSpecPeriodSafe(const PlayPeriod& want, Status& status, bool wait) {
        std::unique_lock lock(mutex_);
        const bool mayCome = want.equalThan(period_.current);
        const bool hasIt = period_.current.equal(want) && !queue_.empty();
        if (wait && mayCome && !hasIt) changed_.wait_for(lock, wait_);

        if (period_.current.equal(want)) return popLocked(status);
        if (period_.current.largeThan(want)) {
            status = Status::kOutdated;
            return nullptr;
        }
        status = Status::kBehind;
        queue_.clear();
        changed_.notify_all();
        return nullptr;
    }

    void clearSafe() {
        std::lock_guard lock(mutex_);
        queue_.clear();
        changed_.notify_all();
    }

private:
    template <class Item>
    bool pushElement(Item&& item, bool present, const PlayPeriod& period) {
        std::lock_guard lock(mutex_);
        if (period.largeThan(period_.current)) {
            queue_.clear();
            period_.current = period;
        }
        const bool accepted = present && period.equal(period_.current) && !period_.isEOF();
        if (accepted) queue_.push(std::forward<Item>(item));
        changed_.notify_all();
        return accepted;
    }

    Ptr popLocked(Status& status) {
        Ptr item = queue_.pop();
        if (item) {
            status = Status::kRendered;
            changed_.notify_all();
        } else {
            status = period_.isEOF() ? Status::kEndOfStream : Status::kNotReady;
        }
        return item;
    }

    const int capacity_;
    const std::chrono::microseconds wait_;
    std::mutex mutex_;
    std::condition_variable changed_;
    Queue queue_;
    PlayPeriodPair period_;
};
