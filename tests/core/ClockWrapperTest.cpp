/*
 * Checks the clock that tells which position of a sound is being heard. It is fed with the
 * position written to the device, the device's latency and the playing state, and runs on between
 * writes. Each seek opens a new play period, and the clock belongs to the old one until a position
 * of the new period is written.
 */
#include "kestrom/core/ClockWrapper.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

using namespace duzevuzuve;
using namespace std::chrono_literals;

namespace {

PlayPoint pointAt(const PlayPeriod& period, int64_t offset) {
    PlayPoint point{period};
    point.offset = offset;
    return point;
}

// An audio device that takes a chunk every 5 ms, with hiccups, and is heard 30 ms later.
TEST(ClockWrapper, NeverRunsBackwardsNorPassesTheLastWrite) {
    ClockWrapper clock;
    clock.setLatency(30000);
    std::atomic<int64_t> written{0};
    std::atomic<bool> done{false};
    const PlayPeriod period = clock.updateLastPlayPeriod(1000000);
    clock.setOutPoint(pointAt(period, 0));
    clock.setStatus(kAudioPlaying);

    std::thread writer([&] {
        for (int chunk = 1; chunk <= 200; ++chunk) {
            // A chunk lasts 5 ms. Every 40th comes after 45 ms, longer than the latency of 30 ms,
            // so the sound runs dry and the clock has to wait.
            std::this_thread::sleep_for(chunk % 40 == 0 ? 45ms : 5ms);
            // Stored before the clock hears of it, so the reader's upper limit is not behind what
            // the clock knows.
            written = chunk * 5000;
            clock.setOutPoint(pointAt(period, chunk * 5000));
            if (chunk % 50 == 0) {
                clock.setStatus(kAudioPaused);
                const int64_t paused = clock.getPtsUs();
                std::this_thread::sleep_for(3ms);
                EXPECT_EQ(clock.getPtsUs(), paused);
                clock.setStatus(kAudioPlaying);
            }
        }
        done = true;
    });
    int64_t last = 0;
    while (!done) {
        const int64_t now = clock.getPtsUs();
        EXPECT_GE(now, last);
        EXPECT_LE(now, 1000000 + written);
        last = now;
    }
    writer.join();
    // Longer than the latency, so everything written has been heard: 1000000 + 200 * 5000 =
    // 2000000.
    std::this_thread::sleep_for(40ms);
    EXPECT_EQ(clock.getPtsUs(), 1000000 + written);
}

TEST(ClockWrapper, ShowsTheTargetUntilTheSoundHasArrivedThere) {
    ClockWrapper clock;
    clock.setOutPoint(pointAt(clock.updateLastPlayPeriod(0), 700));
    EXPECT_EQ(clock.getPtsUsConsiderLastPeriod(), 700);

    // The seek shows its target at once, while the plain time still gives the old position.
    const PlayPeriod seek = clock.updateLastPlayPeriod(5000000);
    EXPECT_EQ(clock.getPtsUsConsiderLastPeriod(), 5000000);
    EXPECT_EQ(clock.getPtsUs(), 700);
    clock.setOutPoint(pointAt(seek, 40));
    EXPECT_EQ(clock.getPtsUsConsiderLastPeriod(), 5000040);
}

// The device had nothing to play for a while, and nobody asked for the time.
TEST(ClockWrapper, StandsStillWhileNothingIsHeard) {
    ClockWrapper clock;
    clock.setLatency(1000000);
    const PlayPeriod period = clock.updateLastPlayPeriod(0);
    clock.setOutPoint(pointAt(period, 0));
    clock.setStatus(kAudioPlaying);
    clock.setOutPoint(pointAt(period, 20000));
    // Ten times the 20 ms written, so the clock has come to the last write and must stop there.
    std::this_thread::sleep_for(200ms);
    // Taken before the write, so that the limit below covers the time spent in the call too.
    const auto written = std::chrono::steady_clock::now();
    clock.setOutPoint(pointAt(period, 500000));
    const int64_t now = clock.getPtsUs();
    EXPECT_GE(now, 20000);
    // The limit allows the real time passed since the write plus 1 ms. Counting the 200 ms of
    // silence would exceed it.
    EXPECT_LE(now, 21000 + (std::chrono::steady_clock::now() - written) / 1us);
}

}  // namespace
