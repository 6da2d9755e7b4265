#pragma once

#include <mutex>
#include <utility>

// A small value that one thread sets while others read it, always whole.
template <class T>
class Snapshot {
public:
    Snapshot() = default;
    explicit Snapshot(const T& value) : value_(value) {}

    T get() const {
        std::lock_guard lock(mutex_);
        return value_;
    }
    void set(T value) {
        std::lock_guard lock(mutex_);
        std::swap(value_, value);  // what was there is let go of after the lock
    }
    template <class Change>
    void update(Change change) {
        std::lock_guard lock(mutex_);
        change(value_);
    }

private:
    mutable std::mutex mutex_;
    T value_{};
};
