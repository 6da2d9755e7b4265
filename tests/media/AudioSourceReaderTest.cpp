/*
 * Reads sound through two readers and compares the amount and place of the samples with the time
 * asked for. AudioSourceReader hands its frames to an overridden handler, here one that counts.
 * Audio44100R1CLoader keeps the whole sound itself, and callers copy it out afterwards.
 */
#include "kestrom/media/decode/AudioSourceReader.h"

#include <gtest/gtest.h>

#include <vector>

#include "tests/support/Fixtures.h"

using namespace duzevuzuve;

namespace {

struct Counter : AudioSourceReader {
    void handlerAudioData(AVFrame* frame) override {
        // The time is taken for as long as no sample has been counted, so it belongs to the first
        // frame that holds any.
        if (!samples) firstPts = frame->pts;
        samples += frame->nb_samples;
    }
    int64_t samples = 0;
    int64_t firstPts = -1;
};

}  // namespace

TEST(AudioSourceReader, CutsToTheSample) {
    for (const char* file : {"sound.flac", "bframes.mkv", "cover.mp3"}) {
        SCOPED_TRACE(file);
        Counter reader;
        // Times are in microseconds: from 1.25 s to 2.25 s is one second, so 44100 samples. The 45
        // samples allowed below are about one millisecond.
        ASSERT_EQ(reader.run({.path = fixture(file), .start = 1250000, .end = 2250000}), 0);
        EXPECT_NEAR(double(reader.firstPts), 1250000, 1);
        EXPECT_NEAR(double(reader.samples), 44100, 45);  // Matroska counts in ms
    }
    EXPECT_LT(Counter().run({.path = fixture("video_only.mp4")}), 0);
}

TEST(Audio44100R1CLoader, KeepsMinutesInBlocks) {
    Audio44100R1CLoader loader;
    // The second run must replace the first sound; adding to it would give 140 seconds instead of
    // 70.
    for (int round = 0; round < 2; round++) ASSERT_EQ(loader.run(fixture("long_sound.wav")), 0);
    EXPECT_NEAR(double(loader.getSize()), 70 * 44100, 50);
    // The sound is a ramp from silence, so its place can be seen from any sample.
    std::vector<float> all(loader.getSize() + 10);
    EXPECT_EQ(loader.getData(all.data(), int(all.size())), loader.getSize());
    // At 61 s the ramp stands at 0.61. Seconds 59 and 61 lie on either side of a full minute, so
    // sound lost or repeated there would show in the later values.
    for (const int second : {10, 59, 61, 69})
        EXPECT_NEAR(all[second * 44100], second / 100.0, 0.01);
    // Everything was already copied out above, so this also shows that reading doesn't use the
    // sound up.
    EXPECT_EQ(loader.getData(all.data(), 100), 100);
}
