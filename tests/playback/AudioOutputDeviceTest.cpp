/*
 * Checks that write() blocks at the pace of the sound, so that whoever feeds a device can't run
 * ahead of it. This holds for the audio queue, open or closed, and for OpenAL, and the latency
 * tells how much is still buffered.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>

#include "kestrom/playback/AudioQueueOutputDevice.h"
#include "kestrom/playback/IOSOpenALDevice.h"

using namespace duzevuzuve;
using namespace std::chrono;

// Writes half a second more than ten buffers hold, and tells how long that took.
template <class Device>
double secondsToWrite(Device& device) {
    const std::vector<uint8_t> block(4000, 0);
    const auto start = steady_clock::now();
    // 32 blocks of 4000 bytes are 32000 frames, or 0.73 seconds. Ten buffers take 0.23 of that, so
    // writing has to wait for about 0.5.
    for (int i = 0; i < 32; ++i) device.write(block.data(), int(block.size()));
    return duration<double>(steady_clock::now() - start).count();
}

TEST(AudioOutputDevice, WritingKeepsThePaceOfTheSound) {
    const AVSampleAttributes format(AV_SAMPLE_FMT_S16, 44100, 2);
    AudioQueueOutputDevice queue(format);
    EXPECT_GT(secondsToWrite(queue), 0.4);  // closed: it sleeps instead
    ASSERT_TRUE(queue.open());
    const double seconds = secondsToWrite(queue);
    EXPECT_GT(seconds, 0.4);
    EXPECT_LT(seconds, 1.5);
    // Ten full blocks are 10000 frames, and 10000 / 44100 seconds are 226757 microseconds.
    EXPECT_EQ(queue.getLatencyUs(), 226757);
    queue.flush();
    EXPECT_EQ(queue.getLatencyUs(), 0);

    // Set before opening, so that OpenAL Soft plays without a sound card.
    setenv("ALSOFT_DRIVERS", "null", 1);
    IOSOpenALDevice openAL(format);
    ASSERT_TRUE(openAL.open());
    EXPECT_GT(secondsToWrite(openAL), 0.4);
    EXPECT_GT(openAL.getLatencyUs(), 150000);
    openAL.pause();
    EXPECT_LT(secondsToWrite(openAL), 1.5);  // goes on with full buffers
}
