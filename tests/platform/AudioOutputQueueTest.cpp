/*
 * Tests playback: buffers are queued, played at the pace of real time once started, and handed
 * back through a callback. A listener shared by the process hears the samples, so the count of
 * frames can be checked without a sound device.
 */
#include "platform/AudioOutputQueue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <thread>

using namespace std::chrono;
using platform::AudioBuffer;
using platform::AudioOutputQueue;

TEST(AudioOutputQueue, SeveralOpenAndCloseAtOnce) {
    const auto openAndClose = [] {
        for (int i = 0; i < 20; ++i) AudioOutputQueue(44100, 2, [](AudioBuffer*) {});
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back(openAndClose);
    for (std::thread& thread : threads) thread.join();
    // signal() returns the handler that was set before, which has to be the default one.
    EXPECT_EQ(std::signal(SIGTERM, SIG_DFL), SIG_DFL);  // the process can still be ended
}

// On any machine, with or without a sound device.
TEST(AudioOutputQueue, PlaysInRealTimeAndGivesEveryBufferBack) {
    // 4000 bytes are 1000 stereo frames of 16 bits, so ten buffers last 10000 / 44100 = 0.23 s.
    // The bytes aren't zero, which tells them from silence.
    std::vector<AudioBuffer> buffers(10, {std::vector<uint8_t>(4000, 1)});
    std::atomic<int> returned = 0;
    std::atomic<int64_t> heard = 0;
    AudioOutputQueue::setListener([&](const int16_t* samples, int frames, int) {
        for (int i = 0; i < frames; ++i) heard += samples[2 * i] != 0;
    });
    {
        AudioOutputQueue queue(44100, 2, [&](AudioBuffer*) { ++returned; });
        for (AudioBuffer& buffer : buffers) queue.enqueue(&buffer);
        std::this_thread::sleep_for(50ms);
        EXPECT_EQ(returned, 0);  // paused at first

        const auto start = steady_clock::now();
        queue.start();
        while (returned < 10 && steady_clock::now() - start < 5s) std::this_thread::sleep_for(1ms);
        const double seconds = duration<double>(steady_clock::now() - start).count();
        EXPECT_GT(seconds, 0.15);
        EXPECT_LT(seconds, 1);
        EXPECT_EQ(heard, 10000);

        queue.pause();
        for (AudioBuffer& buffer : buffers) queue.enqueue(&buffer);
        // Buffers that haven't been played come back too, before reset() returns.
        queue.reset();
        EXPECT_EQ(returned, 20);
    }
    AudioOutputQueue::setListener(nullptr);
}
