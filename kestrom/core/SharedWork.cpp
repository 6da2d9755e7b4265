/*
 * Spreads the numbered parts of a job over the caller and the helper threads, which draw numbers
 * from next_ under the mutex.
 */
#include "kestrom/core/SharedWork.h"

SharedWork::SharedWork(int helpers) {
    for (int i = 0; i < helpers; ++i) helpers_.emplace_back([this] { help(); });
}

SharedWork::~SharedWork() {
    {
        std::lock_guard lock(mutex_);
        quit_ = true;
        begun_.notify_all();
    }
    for (std::thread& helper : helpers_) helper.join();
}

void SharedWork::run(int parts, const std::function<void(int)>& work) {
    std::unique_lock lock(mutex_);
    work_ = &work;
    parts_ = parts;
    next_ = 0;
    begun_.notify_all();
    takeParts(lock);
    // No part is left to take here, but helpers may still be calling `work`, which must outlive
    // them.
    done_.wait(lock, [this] { return taken_ == 0; });
}

void SharedWork::help() {
    std::unique_lock lock(mutex_);
    while (!quit_) {
        takeParts(lock);
        begun_.wait(lock, [this] { return quit_ || next_ < parts_; });
    }
}

void SharedWork::takeParts(std::unique_lock<std::mutex>& lock) {
    while (next_ < parts_) {
        const int part = next_++;
        ++taken_;
        // Others can take parts meanwhile. taken_ was raised first, so run() can't return before
        // this part is done.
        lock.unlock();
        (*work_)(part);
        lock.lock();
        --taken_;
    }
    if (taken_ == 0) done_.notify_all();
}
