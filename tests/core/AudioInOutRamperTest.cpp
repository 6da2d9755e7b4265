/*
 * Checks the fade at both ends of a sound that arrives frame by frame. Because the end is not
 * known in advance, the ramper holds the latest frames back and releases them, faded out, when the
 * end is announced.
 */
#include "kestrom/core/AudioInOutRamper.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "kestrom/core/FFmpegUtils.h"

using duzevuzuve::AudioInOutRamper;

namespace {

AVFramePtr ones(int samples) {
    AVFramePtr frame = newAVFrame();
    avframe_get_audio_buffer(frame.get(), 44100, 1, AV_CH_LAYOUT_MONO, AV_SAMPLE_FMT_FLT, samples);
    // Samples of 1 make the output equal to the gain applied.
    std::fill_n(reinterpret_cast<float*>(frame->data[0]), samples, 1.0F);
    return frame;
}

void append(std::vector<float>& out, const std::vector<AVFramePtr>& frames) {
    for (const AVFramePtr& frame : frames) {
        const auto* data = reinterpret_cast<const float*>(frame->data[0]);
        out.insert(out.end(), data, data + frame->nb_samples);
    }
}

TEST(AudioInOutRamper, FadesBothEndsAcrossFrames) {
    AudioInOutRamper ramper;
    ramper.setRamSamples(50);  // becomes 100
    ramper.reBeginRamper(true);
    std::vector<float> out;
    for (int i = 0; i < 10; ++i) {
        // The frame is released at the end of this statement, so the ramper must keep its own hold
        // on the samples.
        ramper.ramp(ones(64).get());
        append(out, ramper.getRampedFrames());
    }
    // Two frames of 64 cover a fade of 100 samples; one would not.
    EXPECT_EQ(out.size(), 64U * 8);  // two frames are held back for the end
    ramper.endRamper();
    append(out, ramper.getRampedFrames());
    ASSERT_EQ(out.size(), 640U);
    for (int i = 0; i < 320; ++i) {
        // Sample 50 has gain 0.5 and samples from 100 on have 1; the same holds counted from the
        // end.
        const float gain = std::min(i / 100.0F, 1.0F);
        ASSERT_NEAR(out[i], gain, 1e-5) << i;
        ASSERT_NEAR(out[639 - i], gain, 1e-5) << i;
    }
}

TEST(AudioInOutRamper, ShortStreamFadesInAndOutOverItsLength) {
    AudioInOutRamper ramper;
    ramper.reBeginRamper(true);
    ramper.ramp(ones(10).get());
    // This frame may turn out to be the last, so nothing comes out yet.
    EXPECT_EQ(ramper.getRampedFrame(), nullptr);
    ramper.endRamper();
    std::vector<float> out;
    append(out, ramper.getRampedFrames());
    ASSERT_EQ(out.size(), 10U);
    EXPECT_FLOAT_EQ(out[0], 0);
    EXPECT_FLOAT_EQ(out[9], 0);
    // The fades shrink to 10 samples and overlap: sample 5 is 5/10 up and (9 - 5)/10 down, and the
    // gains multiply.
    EXPECT_NEAR(out[5], 0.5 * 0.4, 1e-6);
}

}  // namespace
