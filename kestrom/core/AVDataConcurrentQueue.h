#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>

#include "kestrom/core/AVDataQueue.h"

// Plain producer-consumer queue. Each wait is a single one up to the time-out.
template <class T, class Queue = AVDataQueue<T>>
class AVDataConcurrentQueue {
public:
    using Ptr = typename Queue::Ptr;

    explicit AVDataConcurrentQueue(int capacity = 10, int64_t waitUs = 2000)
        : capacity_(capacity), wait_(waitUs) {}

    // Producer. Pushing itself has no limit; ask first.
    bool waitUtilCanPush() {
        std::unique_lock lock(mutex_);
        if (finished_) return true;
        if (queue_.count() >= capacity_) changed_.wait_for(lock, wait_);
        return queue_.count() < capacity_;
    }
    void pushSafe(Ptr item) { pushElement(std::move(item)); }
    // Moves only the contents; the caller keeps the emptied element.
    void pushSafe(T* item) { pushElement(item); }
    // The input has ended; nothing is pushed any more.
    void finish() {
        std::lock_guard lock(mutex_);
        finished_ = true;
        changed_.notify_all();
    }

    Ptr popSafe(bool wait) {
        std::unique_lock lock(mutex_);
        if (wait && queue_.empty()) changed_.wait_for(lock, wait_);
        Ptr item = queue_.pop();
        if (item) changed_.notify_all();
        return item;
    }
    // The producer has finished and everything it pushed is taken.
    bool drained() {
        std::lock_guard lock(mutex_);
        return finished_ && queue_.empty();
    }

    // Ready for a new input.
    void clearSafe() {
        std::lock_guard lock(mutex_);
        queue_.clear();
        finished_ = false;
        changed_.notify_all();
    }

private:
    template <class Item>
    void pushElement(Item&& item) {
        if (!item) return;
        std::lock_guard lock(mutex_);
        queue_.push(std::forward<Item>(item));
        changed_.notify_all();
    }

    const int capacity_;
    const std::chrono::microseconds wait_;
    std::mutex mutex_;
    std::condition_variable changed_;
    Queue queue_;
    bool finished_ = false;
};
