/*
 * Checks when pump() runs tasks: those already waiting go in the order they were posted, from
 * whichever thread; one posted by a running task waits for the next pump(); and a delayed one runs
 * when it is due. With a timeout, pump() waits for a task to arrive.
 */
#include "platform/MainQueue.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

using namespace std::chrono_literals;
using platform::MainQueue;

TEST(MainQueue, RunsTasksInOrderAndLaterOnesWhenDue) {
    std::string ran;
    MainQueue::postAfter(500ms, [&] { ran += 'd'; });
    MainQueue::post([&] {
        ran += 'a';
        MainQueue::post([&] { ran += 'c'; });
    });
    // Joining before the first pump() makes sure that b is posted after a and in time for the same
    // round.
    std::thread([&] { MainQueue::post([&] { ran += 'b'; }); }).join();

    MainQueue::pump();
    EXPECT_EQ(ran, "ab");
    MainQueue::pump();
    EXPECT_EQ(ran, "abc");
    MainQueue::pump(5s);
    EXPECT_EQ(ran, "abcd");
}

TEST(MainQueue, WakesForATaskOfAnotherThread) {
    // Both start as the opposite of what is expected, so a task that doesn't run fails the test.
    bool onMainThread = false, postedFromMain = true;
    std::thread worker([&] {
        postedFromMain = MainQueue::isMainThread();
        std::this_thread::sleep_for(20ms);
        MainQueue::post([&] { onMainThread = MainQueue::isMainThread(); });
    });
    MainQueue::pump(5s);
    worker.join();
    EXPECT_TRUE(onMainThread);
    EXPECT_FALSE(postedFromMain);
}
