#include "kestrom/core/CustomThread.h"

#include <pthread.h>
#include <sched.h>

#include <chrono>
#include <system_error>
#include <thread>
#include <utility>

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpeg.h"

static thread_local const CustomThread* runningHere = nullptr;

namespace {

// Tells that a detached thread has ended. std::promise::set_value_at_thread_exit() would do that,
// too, but it needs a key that exit() deletes before it destroys the app's older globals: one that
// owns a worker would wait for ever.
struct ThreadEnd {
    std::promise<void> told;
    ~ThreadEnd() { told.set_value(); }
};

}  // namespace

int setThreadPriority(kThreadPriority priority) {
    int policy = 0;
    sched_param param{};
    if (pthread_getschedparam(pthread_self(), &policy, &param) != 0) {
        av_log(nullptr, AV_LOG_ERROR, "pthread_getschedparam() failed\n");
        return -1;
    }
    const int lowest = sched_get_priority_min(policy);
    const int highest = sched_get_priority_max(policy);
    param.sched_priority = priority == kThreadPriorityMax   ? highest
                           : priority == kThreadPriorityMin ? lowest
                                                            : lowest + (highest - lowest) / 2;
    if (pthread_setschedparam(pthread_self(), policy, &param) != 0) {
        av_log(nullptr, AV_LOG_ERROR, "pthread_setschedparam() failed\n");
        return -1;
    }
    return 0;
}

int setCurrentThreadName(const std::string& name) {
    constexpr size_t kLongestName = 15;  // longer ones are refused as a whole
    return pthread_setname_np(pthread_self(), name.substr(0, kLongestName).c_str());
}

CustomThread::~CustomThread() {
    KESTROM_ASSERT(!ended_.valid());  // the subclass is gone, and its worker may still run
}

bool CustomThread::startThread() {
    std::lock_guard control(controlMutex_);
    if (rearm()) return true;
    joinLocked();
    quit(false);
    try {
        if (!reuse_) {
            ended_ = std::async(std::launch::async, [this]() noexcept { threadMain(); });
            return true;
        }
        std::promise<void> end;
        std::future<void> ended = end.get_future();
        std::thread([this, end = std::move(end)]() mutable {
            // The thread's first object of this kind, so the last one that is destroyed.
            thread_local const ThreadEnd last{std::move(end)};
            threadMain();
        }).detach();
        ended_ = std::move(ended);
    } catch (const std::system_error& error) {
        quit(true);
        av_log(nullptr, AV_LOG_ERROR, "start thread %s failed: %s\n", threadName_.c_str(),
               error.what());
        return false;
    }
    return true;
}

void CustomThread::stopThread() {
    std::lock_guard control(controlMutex_);
    quit(true);
    notify();
}

void CustomThread::tryStopThread() {
    std::unique_lock control(controlMutex_, std::try_to_lock);
    if (!control) return;
    if (std::unique_lock state(stateMutex_, std::try_to_lock); state) quit_ = true;
    notify();
}

void CustomThread::waitThreadExit() {
    std::lock_guard control(controlMutex_);
    joinLocked();
}

void CustomThread::releaseHandleThread() {
    if (runningHere == this) return tryStopThread();
    std::lock_guard control(controlMutex_);
    quit(true);
    joinLocked();
}

void CustomThread::quit(bool quit) {
    std::scoped_lock both(stateMutex_, waitMutex_);
    quit_ = quit;
}

void CustomThread::waitUs(int64_t us) {
    std::unique_lock lock(waitMutex_);
    wake_.wait_for(lock, std::chrono::microseconds(us));
}

void CustomThread::joinLocked() {
    if (!ended_.valid()) return;
    notify();
    ended_.get();
}

bool CustomThread::rearm() {
    std::lock_guard state(stateMutex_);
    if (!reuse_ || (!active_ && quit_)) return false;
    quit_ = false;
    return true;
}

void CustomThread::threadMain() {
    runningHere = this;
    while (beginRun()) {
        runOnce();
        if (!reuse_) {
            active_ = false;
            return;
        }
    }
}

// The worker's last look at the quit flag: from a false answer on, a start needs a new thread.
bool CustomThread::beginRun() {
    std::lock_guard state(stateMutex_);
    active_ = !quit_;
    return active_;
}

void CustomThread::runOnce() {
    const bool named = !threadName_.empty();
    loopCount_ = 0;
    if (named) {
        av_log(nullptr, AV_LOG_WARNING, "start thread %s\n", threadName_.c_str());
        setCurrentThreadName(threadName_);
    }
    threadLoopInternal();
    if (named) {
        av_log(nullptr, AV_LOG_WARNING, "end thread %s, loop_count= %lld\n", threadName_.c_str(),
               static_cast<long long>(loopCount_));
    }
    loopCount_ = 0;
}
