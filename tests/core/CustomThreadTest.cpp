/*
 * Checks the base class for worker threads and the task queue built on it. A subclass supplies the
 * loop, which runs until it is told to quit; the thread can be started again, woken from a sleep
 * and released, even from inside its own loop. The queue runs tasks one after another and does not
 * keep them alive. Since timing varies, most checks poll for a result instead of expecting it at
 * once.
 */
#include "kestrom/core/CustomThread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <future>
#include <memory>
#include <thread>

#include "kestrom/core/CustomTaskThread.h"

namespace {

using namespace std::chrono_literals;

// Counts its runs and steps so that a test can see from outside how far the loop has come.
class Worker : public CustomThread {
public:
    // Linux allows 15 characters for a thread name, so a longer one must not keep the thread from
    // starting.
    explicit Worker(bool reuse) : CustomThread(reuse) { threadName_ = "a name longer than 15"; }
    // The loop uses members of this class, so the thread must have ended before they are
    // destroyed; the base destructor would be too late.
    ~Worker() override { releaseHandleThread(); }

    std::atomic<int> runs{0};
    std::atomic<int> steps{0};
    std::atomic<bool> ended{false};

private:
    void threadLoopInternal() override {
        ended = false;
        ++runs;
        while (!isQuit()) {
            ++steps;
            wait(1);
        }
        ended = true;
    }
};

template <class Condition>
bool eventually(Condition&& condition) {
    for (int i = 0; i < 30000; ++i) {
        if (condition()) return true;
        std::this_thread::sleep_for(1ms);
    }
    return false;
}

TEST(CustomThread, RunsOncePerStart) {
    Worker worker(false);
    EXPECT_TRUE(worker.isQuit());
    for (int run = 1; run <= 3; ++run) {
        ASSERT_TRUE(worker.startThread());
        // Stopping before the loop has begun could skip a run and upset the count.
        ASSERT_TRUE(eventually([&] { return worker.runs == run; }));
        worker.stopThread();
    }
    worker.waitThreadExit();
    EXPECT_TRUE(worker.ended);
}

TEST(CustomThread, ReusedWorkerGoesOnWhereverTheRestartCatchesIt) {
    Worker worker(true);
    // No waiting between the calls, so a stop or restart may catch the worker at any point.
    for (int i = 0; i < 500; ++i) {
        worker.startThread();
        worker.stopThread();
    }
    worker.startThread();
    const int steps = worker.steps;
    // One more step could belong to a pass already under way; two show that the loop goes on.
    EXPECT_TRUE(eventually([&] { return worker.steps > steps + 1; }));
    worker.releaseHandleThread();
    EXPECT_TRUE(worker.ended);
}

TEST(CustomThread, NotifyEndsASleep) {
    class Sleeper : public CustomThread {
    public:
        ~Sleeper() override { releaseHandleThread(); }
        std::atomic<bool> awake{false};

    private:
        void threadLoopInternal() override {
            // 60 s is longer than the poll lasts, so only a notification can make the test pass.
            waitUs(60000000);
            awake = true;
        }
    } sleeper;
    sleeper.startThread();
    EXPECT_TRUE(eventually([&] {
        // Repeated with each poll, as a notification sent before the sleep begins may go unheard.
        sleeper.notify();
        return sleeper.awake.load();
    }));
}

TEST(CustomThread, WorkerMayReleaseItself) {
    class Finisher : public CustomThread {
    public:
        ~Finisher() override { releaseHandleThread(); }

    private:
        // Releasing normally waits for the loop to end. A thread cannot wait for itself, so here
        // the call has to return and let the loop see that it should quit.
        void threadLoopInternal() override {
            while (!isQuit()) releaseHandleThread();
        }
    } finisher;
    finisher.startThread();
    EXPECT_TRUE(eventually([&] { return finisher.isQuit(); }));
}

class CountingTask : public CustomTask {
public:
    explicit CountingTask(std::atomic<int>& count) : count_(count) {}
    void runTask() override { ++count_; }

private:
    // A reference, so the counter must outlive the task.
    std::atomic<int>& count_;
};

TEST(CustomTaskThread, RunsLivingTasksInOrderAndSkipsDroppedOnes) {
    std::atomic<int> count{0};
    std::promise<void> gate;
    // Keeps the worker busy until the gate opens, so that a later task can be dropped while still
    // queued.
    class GateTask : public CustomTask {
    public:
        explicit GateTask(std::future<void> open) : open_(std::move(open)) {}
        void runTask() override { open_.wait(); }

    private:
        std::future<void> open_;
    };
    const auto first = std::make_shared<GateTask>(gate.get_future());
    const auto kept = std::make_shared<CountingTask>(count);
    auto dropped = std::make_shared<CountingTask>(count);

    // Declared after the tasks and the counter, so it is destroyed before them.
    CustomTaskThread thread(false);
    thread.queueTask(first);
    thread.queueTask(dropped);
    thread.queueTask(kept);
    // This was the only owner: the queue must find the task gone and skip it.
    dropped.reset();
    gate.set_value();
    EXPECT_TRUE(eventually([&] { return count == 1; }));
}

TEST(CustomTaskThread, StoppedThreadDropsTasksUnlessItRestartsItself) {
    for (const bool autoStop : {false, true}) {
        std::atomic<int> count{0};
        const auto task = std::make_shared<CountingTask>(count);
        CustomTaskThread thread(autoStop);
        thread.releaseHandleThread();
        thread.queueTask(task);
        if (autoStop) {
            EXPECT_TRUE(eventually([&] { return count == 1; }));
        } else {
            // That nothing happens cannot be polled for, so the task gets 50 ms in which it could
            // wrongly run.
            std::this_thread::sleep_for(50ms);
            EXPECT_EQ(count, 0);
        }
    }
}

// A task that arrives while the thread is ending must neither be lost nor run twice.
TEST(CustomTaskThread, TaskQueuedWhileEndingStillRuns) {
    std::atomic<int> count{0};
    const auto task = std::make_shared<CountingTask>(count);
    CustomTaskThread thread(true);
    for (int i = 1; i <= 300; ++i) {
        thread.stopThread();
        // Giving way every third time shifts the moment at which the task meets the ending thread.
        if (i % 3 == 0) std::this_thread::yield();
        thread.queueTask(task);
        // A lost task would leave the count at i - 1 until the poll gives up.
        ASSERT_TRUE(eventually([&] { return count == i; })) << i;
    }
}

}  // namespace
