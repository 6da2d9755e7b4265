/*
 * Feeds the mixer pure tones and measures how loud each one is in the sound that comes out. A
 * cycle submits sources to their tracks and tracks to the mixer, then asks for a mix; a cycle that
 * isn't mixed leaves the input position where it was, so it can be repeated. Further tests cover
 * the end of the input, a seek, going back over finished blocks and loudness normalisation. The
 * last one uses the FFmpeg mixer by itself.
 */
#include "kestrom/timeline/AudioSourceMixer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using namespace duzevuzuve;

namespace {

constexpr int kRate = 44100;
constexpr int kBlock = 1000;
// Interleaved float stereo, so a block of 1000 samples is 2000 floats.
const AVSampleAttributes kFormat(AV_SAMPLE_FMT_FLT, kRate, 2);

// Stands in for a timeline: renders tones into the mixer, cycle by cycle.
class Mix {
public:
    Mix() { mixer.reset({0, 0}); }

    // Renders a source if its target asks for it and hands it to its track. The track goes to the
    // mixer even when it wants no input.
    void source(uint32_t track, uint32_t id, double hertz,
                MediaRenderStatus status = MediaRenderStatus::kRendered) {
        auto tracks = mixer.getAudioTrack(track);
        if (tracks->wantsInput()) {
            auto target = tracks->getAudioSource(id);
            if (target->needUpdate()) fill(*target, hertz);
            // fill() marks the target as rendered, so a different outcome has to be written over
            // it afterwards.
            if (target->status != MediaRenderStatus::kRendered || status != target->status)
                target->status = status;
            tracks->submitToMixer(target);
        }
        mixer.submitToMixer(tracks);
    }

    MixerStatus finish() {
        const MixerStatus status = mixer.mixSources(out);
        // Other results carry no new sound, and the frame is left unread.
        if (status == MixerStatus::kMixed) {
            const auto* data = reinterpret_cast<const float*>(mixer.getMixedFrame()->data[0]);
            sound.insert(sound.end(), data, data + mixer.getMixedFrame()->nb_samples * 2);
        }
        return status;
    }

    // The level of one tone in the left channel, skipping the first blocks.
    double level(double hertz) const {
        double re = 0, im = 0;
        int count = 0;
        for (size_t i = 4 * kBlock * 2; i < sound.size(); i += 2, ++count) {
            const double angle = 2 * std::numbers::pi * hertz * count / kRate;
            re += sound[i] * std::cos(angle);
            im += sound[i] * std::sin(angle);
        }
        return 2 * std::hypot(re, im) / count;
    }

    AudioSourceMixer mixer{kFormat, kFormat};
    PlayPoint out;
    std::vector<float> sound;

private:
    void fill(SourceAudioRenderTarget& target, double hertz) const {
        auto* data = reinterpret_cast<float*>(target.getFrameData());
        // The phase follows the position of the input, so a tone runs on smoothly between blocks
        // and a repeated block gets the same samples.
        const int64_t start = mixer.getInputPoint().samplePos;
        for (int i = 0; i < kBlock * 2; ++i)
            data[i] =
                float(0.1 * std::sin(2 * std::numbers::pi * hertz * double(start + i / 2) / kRate));
        target.status = MediaRenderStatus::kRendered;
    }
};

}  // namespace

TEST(AudioSourceMixer, SumsSourcesAndTracksAtUnitGain) {
    Mix mix;
    for (int block = 0; block < 90; ++block) {
        mix.source(1, 11, 441);
        if (block > 40) mix.source(1, 12, 882);  // two sources on one track
        mix.source(2, 21, 1323);
        mix.finish();
    }
    EXPECT_NEAR(mix.level(441), 0.1, 0.005);
    EXPECT_NEAR(mix.level(1323), 0.1, 0.005);
    // It plays in blocks 41 to 89, which are 49, and the level is taken over the 86 left after
    // skipping 4. That gives about 0.057.
    EXPECT_NEAR(mix.level(882), 0.1 * 49 / 86, 0.01);
    EXPECT_LT(mix.level(2000), 0.005);
    // The offset is the sample position in microseconds.
    EXPECT_EQ(mix.out.offset, mix.out.samplePos * 1000000 / kRate);
}

TEST(AudioSourceMixer, WaitsForALateSourceAndGoesOnWithoutADeletedOne) {
    Mix mix;
    mix.source(1, 11, 441);
    mix.source(2, 21, 882, MediaRenderStatus::kNotReady);
    EXPECT_EQ(mix.finish(), MixerStatus::kNotReady);
    // Nothing was used up, so the same block can be tried again.
    EXPECT_EQ(mix.mixer.getInputPoint().samplePos, 0);

    // The late clip is gone: its track is rendered without any source.
    mix.source(1, 11, 441);
    mix.mixer.submitToMixer(mix.mixer.getAudioTrack(2));
    mix.finish();
    EXPECT_EQ(mix.mixer.getInputPoint().samplePos, kBlock);

    mix.source(1, 11, 441, MediaRenderStatus::kFailed);
    // A failed source ends the cycle with another status than a late one, but again without moving
    // on.
    EXPECT_EQ(mix.finish(), MixerStatus::kOutOfStep);
    EXPECT_EQ(mix.mixer.getInputPoint().samplePos, kBlock);
}

// A sum of floats depends on its order.
TEST(AudioSourceMixer, SoundsTheSameWhoeverIsLate) {
    const auto play = [](uint32_t late) {
        Mix mix;
        const auto render = [&](uint32_t waited) {
            for (const uint32_t id : {11, 12, 13, 21, 31})
                mix.source(
                    id / 10, id, 100.0 * id,
                    id == waited ? MediaRenderStatus::kNotReady : MediaRenderStatus::kRendered);
            return mix.finish();
        };
        for (int block = 0; block < 10; ++block) {
            // First a round in which one source is late, then the same block with everything
            // ready; no id is 0.
            if (late) render(late);
            render(0);
        }
        return mix.sound;
    };
    const std::vector<float> sound = play(0);
    EXPECT_FALSE(sound.empty());
    // Compares exactly, without tolerance. 11 is the first of three on its track, 21 the only one.
    for (const uint32_t late : {11, 21}) EXPECT_TRUE(play(late) == sound) << late;
}

TEST(AudioSourceMixer, DrainsTheLimiterAtTheEndAndStartsOverAfterASeek) {
    Mix mix;
    for (int block = 0; block < 10; ++block) {
        mix.source(1, 11, 441);
        mix.finish();
    }
    mix.mixer.setEofInput();
    int status = 0, cycles = 0;
    // The limit of 20 cycles keeps the test from hanging if the end never comes.
    while ((status = int(mix.finish())) != int(MixerStatus::kEnd) && ++cycles < 20) {
    }
    EXPECT_EQ(status, int(MixerStatus::kEnd));
    // Exactly the ten blocks that went in have come out, none lost and none added.
    EXPECT_EQ(mix.out.samplePos, 10 * kBlock);
    EXPECT_EQ(mix.finish(), MixerStatus::kEnd);

    // Starts a new period, number 1, at 5 s, although the mixer had already ended.
    mix.mixer.reset({1, 5000000});
    for (int block = 0; block < 3; ++block) {
        mix.source(1, 11, 441);
        mix.finish();
    }
    EXPECT_EQ(mix.out.period.serial, 1);
    EXPECT_GT(mix.out.getPtsUs(), 5000000);
}

// After an edit the player asks for the last blocks once more.
TEST(AudioSourceMixer, MakesTheSameBlocksAgain) {
    for (const bool atEnd : {false, true}) {
        Mix mix;
        const auto play = [&](int64_t end) {
            while (mix.mixer.getInputPoint().samplePos < end) {
                mix.source(1, 11, 441);
                mix.finish();
            }
        };
        play(10 * kBlock);
        // The last four blocks, kept from before the end is reached, to compare with the second
        // rendering.
        const std::vector<float> first(mix.sound.end() - 4 * kBlock * 2, mix.sound.end());
        if (atEnd) {
            mix.mixer.setEofInput();
            while (mix.finish() != MixerStatus::kEnd) {
            }
        }
        mix.sound.clear();
        // Goes back four blocks from the last output point. play() then fills in just what is
        // missing up to the tenth block, so the sizes must agree too.
        mix.mixer.rewind(mix.out, 4);
        play(10 * kBlock);
        EXPECT_EQ(mix.out.samplePos, 10 * kBlock);
        ASSERT_EQ(mix.sound.size(), first.size());
        for (size_t i = 0; i < first.size(); ++i) ASSERT_NEAR(mix.sound[i], first[i], 1e-5) << i;
    }
}

// This filter takes its input in larger pieces, long after the blocks' sources have moved on.
TEST(AudioSourceMixer, KeepsAToneCleanThroughLoudnessNormalisation) {
    Mix mix;
    mix.mixer.setAudioStep(kBlock, AGCType::kLoudness);
    for (int block = 0; block < 8 * kRate / kBlock; ++block) {
        mix.source(1, 11, 1050);
        mix.finish();
    }
    ASSERT_GT(mix.sound.size(), 4U * kRate * 2);
    // Keeps the last second, when the filter has had time to settle.
    mix.sound.erase(mix.sound.begin(), mix.sound.end() - kRate * 2);
    double power = 0;
    for (size_t i = 4 * kBlock * 2; i < mix.sound.size(); i += 2)
        power += 2 * mix.sound[i] * mix.sound[i] / (kRate - 4 * kBlock);
    EXPECT_NEAR(mix.level(1050), std::sqrt(power), std::sqrt(power) / 100);
}

TEST(FFmpegAudioMixer, AddsEachInputAtItsOwnLevel) {
    FFmpegAudioMixer mixer(kFormat.getAudioFormatString());
    ASSERT_GE(mixer.configure({kFormat, kFormat}), 0);
    const AVFramePtr loud = createSilence(kFormat, kBlock), quiet = createSilence(kFormat, kBlock);
    std::fill_n(reinterpret_cast<float*>(loud->data[0]), kBlock * 2, 0.4F);
    std::fill_n(reinterpret_cast<float*>(quiet->data[0]), kBlock * 2, 0.1F);
    const AVFramePtr sum = newAVFrame();
    for (const float volume : {1.0F, 0.5F}) {
        mixer.setVolume(0, volume);
        mixer.pushAudio(0, loud.get());
        mixer.pushAudio(1, quiet.get());
        ASSERT_TRUE(mixer.recv(sum.get()));
        // Looks at the middle of the block. Just input 0 is turned down, so the sums are 0.5 and
        // then 0.3.
        EXPECT_NEAR(reinterpret_cast<float*>(sum->data[0])[kBlock], 0.4F * volume + 0.1F, 0.001);
        av_frame_unref(sum.get());
    }
    // A null frame ends an input; with both ended there is nothing more to receive.
    mixer.pushAudio(0, nullptr);
    mixer.pushAudio(1, nullptr);
    EXPECT_FALSE(mixer.recv(sum.get()));

    FFmpegAudioMixer split("asplit");  // two outputs
    EXPECT_LT(split.configure({kFormat, kFormat}), 0);
    // A failed configuration leaves no inputs behind.
    EXPECT_EQ(split.inputCount(), 0);
}
