/*
 * Checks three helpers for raw audio: one wraps packed bytes in frames and numbers them, one reads
 * packed bytes back out of frames, and one applies a gain that changes steadily from sample to
 * sample.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "kestrom/core/AudioDataAVFrameEncapsulator.h"
#include "kestrom/core/AudioPackedDataReaderBaseAVFrame.h"
#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/GainRamp.h"

TEST(AudioDataAVFrameEncapsulator, NumbersSamplesAcrossAChangeOfRate) {
    std::vector<uint8_t> bytes(4096);
    const AVFramePtr frame = newAVFrame();
    AudioDataAVFrameEncapsulator sound;
    sound.resetFormat({AV_SAMPLE_FMT_S16, 48000, 2});
    ASSERT_TRUE(sound.encapsulate(bytes.data(), 4096, frame.get()));
    EXPECT_EQ(frame->pts, 0);
    EXPECT_EQ(frame->nb_samples, 1024);
    EXPECT_EQ(frame->data[0], bytes.data()) << "nothing is copied";

    sound.resetFormat({AV_SAMPLE_FMT_S16, 24000, 2});
    ASSERT_TRUE(sound.encapsulate(bytes.data(), 400, frame.get()));
    // The first 1024 samples are timed at the old rate: 1024 / 48000 s = 21333 us, rounded down.
    // At the new rate they would wrongly count as 42666.
    EXPECT_EQ(frame->pts, 21333);
    EXPECT_FALSE(sound.encapsulate(bytes.data(), 0, frame.get()));
}

TEST(AudioPackedDataReader, ReadsOnAcrossFrames) {
    AudioPackedDataReaderBaseAVFrame reader;
    std::vector<uint8_t> read;
    for (int i = 0; i < 2; i++) {
        const AVFramePtr frame = newAVFrame();
        ASSERT_GE(avframe_get_audio_buffer(frame.get(), {AV_SAMPLE_FMT_S16, 44100, 2}, 4), 0);
        // Four stereo samples of 16 bits fill 16 bytes, so the two frames together count from 0 to
        // 31.
        std::iota(frame->data[0], frame->data[0] + 16, uint8_t(16 * i));
        reader.addNewAVFrame(frame.get());
        while (!reader.empty()) {
            // 12 does not divide 16, so the second read of a frame comes back short, with 4 bytes.
            uint8_t part[12];
            read.insert(read.end(), part, part + reader.read(part, sizeof(part)));
        }
    }
    std::vector<uint8_t> all(32);
    std::iota(all.begin(), all.end(), uint8_t(0));
    EXPECT_EQ(read, all);
}

TEST(GainRamp, GrowsFromFrameToFrameAndGoesOnWhereItStopped) {
    const auto ramped = [](int format, auto samples, bool forward, double& gain) {
        uint8_t* planes[] = {reinterpret_cast<uint8_t*>(samples.data())};
        // There are 4 steps in time, so the channel count is the number of values divided by 4.
        getRampFunction(format)(planes, 0, 4, int(samples.size()) / 4, forward, 0.25, &gain);
        return samples;
    };
    double gain = 0;
    // Both channels of a step get the same gain. 101 * 0.75 = 75.75 is cut towards zero, to 75 and
    // -75.
    EXPECT_EQ(ramped(AV_SAMPLE_FMT_S16,
                     std::vector<int16_t>{100, -100, 100, -100, 100, -100, 101, -101}, true, gain),
              (std::vector<int16_t>{0, 0, 25, -25, 50, -50, 75, -75}));
    // After 4 steps of 0.25 the gain is left at 1, where a next call would go on.
    EXPECT_DOUBLE_EQ(gain, 1);
    gain = 0;
    // Backwards, the gain reaches 0 on the last sample, so the first one starts at 0.75.
    EXPECT_EQ(ramped(AV_SAMPLE_FMT_FLTP, std::vector<float>{1, 1, 1, 1}, false, gain),
              (std::vector<float>{0.75F, 0.5F, 0.25F, 0}));
    EXPECT_FALSE(getRampFunction(AV_SAMPLE_FMT_U8));
}
