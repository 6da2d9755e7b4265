#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <future>
#include <mutex>
#include <string>

#include "kestrom/core/Export.h"

enum kThreadPriority { kThreadPriorityMin = 0, kThreadPriorityMiddle = 1, kThreadPriorityMax = 2 };

// Both act on the calling thread; 0 is success. The priority stays within the thread's policy.
int setThreadPriority(kThreadPriority priority);
int setCurrentThreadName(const std::string& name);

// Base of every long-running worker. The subclass implements threadLoopInternal() as
//     while (!isQuit()) { ++loopCount_; ... or wait(10); }
// names itself in threadName_, and calls releaseHandleThread() first in its destructor.
class KESTROM_API CustomThread {
public:
    // A reusable worker that is still winding down when it is started again goes on with another
    // run on the same thread; any other one is waited for and gets a new thread.
    explicit CustomThread(bool reuse = false) : reuse_(reuse) {}
    virtual ~CustomThread();
    CustomThread(const CustomThread&) = delete;
    CustomThread& operator=(const CustomThread&) = delete;

    // False when the system gives no thread; the worker then stays stopped.
    bool startThread();
    // Asks the run to end without waiting for it.
    void stopThread();
    // The same, unless somebody else is starting or stopping the worker: never blocks, so the
    // worker may call it on itself.
    void tryStopThread();
    // Waits for the run to end by itself.
    void waitThreadExit();
    // Asks the run to end and waits for it. The worker itself can only ask.
    void releaseHandleThread();

    // True before the first start and from a stop request on.
    bool isQuit() const { return quit_; }
    void quit(bool quit);

    // Sleep until notify(), or the time-out at the latest. A notify() that comes just before the
    // sleep is missed, so keep time-outs short; a worker that has nothing to do waits in sleep().
    void wait(int ms) { waitUs(int64_t{ms} * 1000); }
    void waitUs(int64_t us);
    void notify() { wake_.notify_all(); }

protected:
    virtual void threadLoopInternal() = 0;

    // True from the worker's first check until its last run ended.
    bool isActive() const { return active_; }

    // Worker: with waitMutex_ held, sleeps until the condition holds or it is asked to end. Whoever
    // makes the condition true does so with the mutex held, and calls notify().
    template <class Condition>
    void sleep(std::unique_lock<std::mutex>& lock, Condition condition) {
        wake_.wait(lock, [&] { return quit_ || condition(); });
    }

    std::string threadName_;  // set before startThread(); an empty name isn't logged
    int64_t loopCount_ = 0;   // the worker's own; logged at the end of a run

    // A subclass may guard a message queue of its own with these.
    std::mutex waitMutex_;
    std::condition_variable wake_;

private:
    void threadMain();
    bool beginRun();
    void runOnce();
    bool rearm();
    void joinLocked();

    const bool reuse_;
    std::mutex controlMutex_;  // one start or stop at a time; taken before stateMutex_
    // Getting it joins the thread. A reusable one is detached: waiting for that it would keep its
    // stack, and the clips that a long film has played hundreds of them.
    std::future<void> ended_;
    std::mutex stateMutex_;  // makes decisions that read both flags atomic
    std::atomic<bool> quit_{true};
    std::atomic<bool> active_{false};
};
