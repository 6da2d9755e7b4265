/*
 * Tests recording, with a function in place of the microphone and once through ALSA itself. A
 * source fills buffers, the queue passes them to a listener on another thread, and destroying the
 * queue ends the recording. Most sources produce a rising count, so a lost or repeated sample
 * breaks the sequence. The source is shared by the whole process, so tests that set one take it
 * away again before their variables go.
 */
#include "platform/AudioInputQueue.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <fstream>
#include <mutex>
#include <utility>
#include <vector>

#include "tests/support/Sleep.h"
#include "tests/support/TemporaryFile.h"

using namespace std::chrono_literals;
using platform::AudioInputQueue;

namespace {

constexpr int kRate = 8000;

// What a listener has received. The queue's thread fills it without a lock, so the tests read it
// after the queue is gone.
struct Heard {
    std::vector<int16_t> samples;
    int64_t first = 0, latest = 0;  // times, us
    double largestJump = 0;         // between a piece's time and where the one before it ended, us
    double longestWait = 0;         // for a piece, us

    std::unique_ptr<AudioInputQueue> listen(int& status) {
        using Clock = std::chrono::steady_clock;
        // The callback keeps a pointer to this object, which therefore has to outlive the queue.
        return AudioInputQueue::start(
            kRate, 1,
            [this, last = Clock::now()](const int16_t* data, int frames, int64_t time) mutable {
                const auto now = Clock::now();
                longestWait = std::max(longestWait, double((now - last) / 1us));
                last = now;
                // Where this piece should begin, reckoned from the first time and the number of
                // samples so far: 800 samples at 8000 a second are 100000 us. Small errors of the
                // clock add up here instead of hiding between neighbouring pieces.
                const double end = double(first) + double(samples.size()) * 1e6 / kRate;
                if (samples.empty())
                    first = time;
                else
                    largestJump = std::max(largestJump, std::abs(double(time) - end));
                latest = time;
                samples.insert(samples.end(), data, data + frames);
            },
            status);
    }
};

// Starts again at 0 after 29999, which stays within 16 bits.
int16_t countUp(size_t i) {
    return int16_t(i % 30000);
}

void expectCounting(const std::vector<int16_t>& samples) {
    for (size_t i = 1; i < samples.size(); ++i)
        ASSERT_EQ(samples[i], countUp(size_t(samples[i - 1]) + 1)) << i;
}

}  // namespace

TEST(AudioInputQueue, HearsWhatTakesTheMicrophonesPlaceAsTimePasses) {
    size_t given = 0;
    AudioInputQueue::setSource([&](int16_t* samples, int frames, int rate, int channels) {
        EXPECT_EQ(rate, kRate);
        EXPECT_EQ(channels, 1);
        const int count = std::min(frames, int(kRate / 2 - given));  // ends after half a second
        for (int i = 0; i < count; ++i) samples[i] = countUp(given++);
        return count;
    });
    Heard heard;
    int status = -1;
    auto queue = heard.listen(status);
    ASSERT_TRUE(queue);
    EXPECT_EQ(status, 0);
    const double seconds = sleepMs(200);
    EXPECT_FALSE(queue->hasEnded());
    // Ends the recording; after this, heard can be read.
    queue = nullptr;
    EXPECT_NEAR(double(heard.samples.size()) / kRate, seconds, 0.05) << "all until the end";
    expectCounting(heard.samples);
    EXPECT_LT(heard.largestJump, 1000);

    // The source goes on counting where the first queue stopped, so about 0.3 s are left before it
    // gives fewer frames than asked and the queue ends by itself.
    queue = heard.listen(status);
    for (int i = 0; i < 100 && !queue->hasEnded(); ++i) sleepMs(10);
    EXPECT_TRUE(queue->hasEnded());
    AudioInputQueue::setSource(nullptr);
}

TEST(AudioInputQueue, EndsWhileItsListenerIsBusy) {
    constexpr int kLength = 3 * kRate;
    int given = 0;
    AudioInputQueue::setSource([&](int16_t*, int frames, int, int) {
        given += frames;
        return given < kLength ? frames : 0;
    });
    int status = -1;
    auto queue = AudioInputQueue::start(
        kRate, 1, [](const int16_t*, int, int64_t) { sleepMs(2); }, status);
    ASSERT_TRUE(queue);
    sleepMs(100);
    queue = nullptr;
    // The source could go on for three seconds of sound. Ending after a tenth of a second mustn't
    // wait until it has run dry.
    EXPECT_LT(given, kLength);
    AudioInputQueue::setSource(nullptr);
}

TEST(AudioInputQueue, IsEndedByItsListener) {
    AudioInputQueue::setSource([](int16_t*, int frames, int, int) { return frames; });
    std::unique_ptr<AudioInputQueue> queue;
    std::atomic<int> heard = 0;
    std::mutex mutex;
    // Holds the listener back until the assignment below is done. Otherwise it could clear the
    // pointer first, and the assignment would then store the queue after all.
    std::unique_lock lock(mutex);  // until the queue is there
    int status = -1;
    queue = AudioInputQueue::start(
        kRate, 1,
        [&](const int16_t*, int, int64_t) {
            std::lock_guard wait(mutex);
            // Destroys the queue from within its own callback, so the destructor can't wait for
            // this call to return. The callback also has to stay alive, since the next line still
            // uses what it captured.
            queue = nullptr;
            ++heard;
        },
        status);
    lock.unlock();
    for (int i = 0; i < 10000 && heard == 0; ++i) sleepMs(1);
    // Time for a second call to show up, which mustn't come once the queue has been destroyed.
    sleepMs(100);
    EXPECT_EQ(heard, 1);
    AudioInputQueue::setSource(nullptr);
}

// The recorder has no owner who would stop it.
TEST(AudioInputQueue, LetsAProcessEndThatRecords) {
    // Members are destroyed in reverse order: at exit the samples go first, and then the pause
    // holds the process for 100 ms. A recording still running in that time would copy from freed
    // memory.
    struct Song {
        struct Pause {
            ~Pause() { sleepMs(100); }
        } pause;  // when the samples are gone already
        std::vector<int16_t> samples = std::vector<int16_t>(1 << 20, 5000);
    };
    const std::pair<const char*, AudioInputQueue::Source> sources[] = {
        {"has an object of its own",
         [](int16_t* samples, int frames, int, int) {
             static const Song song;
             std::copy_n(song.samples.begin(), frames, samples);
             return frames;
         }},
        {"waits for sound",
         [](int16_t*, int, int, int) {
             // This source doesn't return, so an exit that waited for it would hang.
             for (;;) sleepMs(1000);
             return 0;
         }},
    };
    const auto recordAndEnd = [] {
        // Ends the child process by a signal if it hangs, so the test fails instead of standing
        // still.
        alarm(20);
        int status = -1;
        // Released from its owner, so no destructor ends the recording before the process exits.
        static const auto* const queue = AudioInputQueue::start(
                                             kRate, 1, [](const int16_t*, int, int64_t) {}, status)
                                             .release();
        sleepMs(100);
        std::exit(queue ? 0 : 1);
    };
    // The child starts the program anew instead of merely forking, which would copy a process
    // without its other threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    for (const auto& [name, source] : sources) {
        AudioInputQueue::setSource(source);
        EXPECT_EXIT(recordAndEnd(), testing::ExitedWithCode(0), "") << name;
    }
    GTEST_FLAG_SET(death_test_style, "fast");
    AudioInputQueue::setSource(nullptr);
}

// The machine's own sound system, told to play a file in place of a microphone.
TEST(AudioInputQueue, HearsTheMicrophone) {
    const std::string sound = temporaryFile("heard.raw"), config = temporaryFile("asound.conf");
    std::vector<int16_t> samples(2 * kRate);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = countUp(i);
    // Two seconds of sound, more than the half second that is recorded. The stream is a temporary
    // and closes at the end of the statement, so the data is written before ALSA opens the file.
    std::ofstream(sound, std::ios::binary)
        .write(reinterpret_cast<const char*>(samples.data()), long(samples.size()) * 2);
    std::ofstream(config)
        << "pcm.!default { type file slave.pcm { type null } file /dev/null infile \"" << sound
        << "\" format raw }";
    // Has to be set before the queue starts, as that is when the device is looked up.
    setenv("ALSA_CONFIG_PATH", config.c_str(), 1);
    Heard heard;
    int status = -1;
    auto queue = heard.listen(status);
    ASSERT_TRUE(queue) << status;
    const double seconds = sleepMs(500);
    queue = nullptr;
    EXPECT_NEAR(double(heard.samples.size()) / kRate, seconds, 0.1);
    expectCounting(heard.samples);
    // The file can't tell how long ago it was heard: its times are those of the thread.
    EXPECT_LT(heard.largestJump, 50000 + heard.longestWait);

    setenv("ALSA_CONFIG_PATH", "/dev/null", 1);  // a machine without one
    EXPECT_FALSE(heard.listen(status));
    EXPECT_LT(status, 0);
    unsetenv("ALSA_CONFIG_PATH");
}
