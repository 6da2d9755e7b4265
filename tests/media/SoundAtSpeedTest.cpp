/*
 * Checks the length, pitch and timing of sound after its speed or pitch was changed. Synthetic
 * tones go through a filter, and the tests measure the sample count, the frequency, the moment a
 * clap sets in and the smoothness of the end. atSpeed does the filtering for the parameterised
 * tests, with either a curve or a constant speed. Formats are set before any sound is pushed, and
 * a null push marks the end, so that the last samples can be received.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <tuple>
#include <vector>

#include "kestrom/media/speed/SndVariantSpeed.h"
#include "kestrom/media/speed/SndVoiceChanger.h"
#include "kestrom/media/speed/VoiceChangerHandler.h"
#include "tests/support/Tones.h"

using namespace duzevuzuve;

// At speed 2, the 4 s of source make 2 s of output, hence 2 * kRate samples. Starting at 1 s of
// raw time, the sound ends at 5 s, inside the curve's 9 s.
TEST(SpeedCurve, AFilterConvertsAndAChangedPitchFollowsTheSpeed) {
    for (const bool changePitch : {false, true}) {
        SndVariantSpeed filter("ver=1;unit=ms;0=2000;9000=2000", changePitch);
        filter.setAudioParameter({AV_SAMPLE_FMT_FLTP, 48000, 1}, {AV_SAMPLE_FMT_S16, kRate, 1});
        filter.seekToRawPtsUs(1000000);
        LavfiSource source("sine=300:r=48000:d=4,aformat=fltp", false);
        std::vector<short> out;
        const AVFramePtr made = newAVFrame();
        const auto receive = [&] {
            while (filter.recv(made.get()) >= 0) {
                const auto* data = reinterpret_cast<const short*>(made->data[0]);
                out.insert(out.end(), data, data + made->nb_samples);
                av_frame_unref(made.get());
            }
        };
        while (const AVFramePtr frame = source.next()) {
            filter.push(frame.get());
            receive();
        }
        filter.push(nullptr);
        receive();
        // The end was already announced above, so a second null push must report the end of the
        // stream.
        EXPECT_EQ(filter.push(nullptr), AVERROR_EOF);
        EXPECT_NEAR(double(out.size()), 2 * kRate, 600);
        EXPECT_NEAR(frequency(out), changePitch ? 600 : 300, 6);
    }
}

// With the filter of a curve, or of a constant speed.
std::vector<short> atSpeed(double speed, bool curve, std::vector<short> wave, int rate = kRate) {
    // The curve takes speeds in thousandths: 0.25 becomes 250 at both ends and so stays constant.
    // Its 20 s outlast the longest input here, which has 15 s.
    const std::string thousandths = std::to_string(int(speed * 1000));
    const auto bend = std::make_shared<SndVariantSpeed>(
        "ver=1;unit=ms;0=" + thousandths + ";20000=" + thousandths, false);
    const auto voice = std::make_shared<SndVoiceChanger>();
    // A rate of 4 shortens the sound to a quarter but also raises it fourfold; a pitch of 1 / 4
    // undoes that.
    voice->setPitchTempoRate(1 / speed, 1, speed);
    std::shared_ptr<SndTouchProcessor> filter = voice;
    if (curve) filter = bend;
    const AVSampleAttributes format(AV_SAMPLE_FMT_S16, rate, 1);
    filter->setAudioParameter(format, format);
    filter->setSampleFormat(format);
    if (curve) bend->seekToRawPtsUs(0);
    filter->pushAudioPackedData(reinterpret_cast<uint8_t*>(wave.data()), int(wave.size() * 2));
    filter->push(nullptr);
    // The kRate spare samples let an output that is too long show up in the length check, instead
    // of being cut to fit.
    std::vector<short> out(size_t(double(wave.size()) / speed) + kRate);
    out.resize(
        filter->recvAudioPackedData(reinterpret_cast<uint8_t*>(out.data()), int(out.size() * 2)) /
        2);
    EXPECT_NEAR(double(out.size()), double(wave.size()) / speed, 10);
    return out;
}

// The pair holds the speed and whether the curve filter is used instead of the constant one.
class SoundAtSpeed : public testing::TestWithParam<std::tuple<double, bool>> {};

// A clap must be heard when it is seen, though there is never silence before it.
TEST_P(SoundAtSpeed, SetsInAtItsTime) {
    const auto [speed, curve] = GetParam();
    constexpr int kClaps = 8;
    std::vector<short> wave;
    for (int i = 0; i < kClaps; ++i) {
        const std::vector<short> clap = sine(1000, kRate / 20);
        wave.resize(size_t((i * 1.1 + 0.5) * kRate));
        wave.insert(wave.end(), clap.begin(), clap.end());
    }
    std::mt19937 random(1);
    // Noise from -800 to 799, with a fixed seed, fills the gaps but stays well under the 3000 that
    // counts as a clap.
    for (short& sample : wave) sample = short(sample + int(random() % 1600) - 800);
    const std::vector<short> out = atSpeed(speed, curve, wave);
    for (int i = 0; i < kClaps; ++i) {
        const double due = (i * 1.1 + 0.5) / speed;
        // The search begins a little early: at speed 0.25 the first clap is due at 2 s and is
        // looked for from 1.6 s. If a clap is lost, a later one or the end is found, which breaks
        // the 8 ms limit.
        const auto first = std::find_if(out.begin() + int((due - 0.1 / speed) * kRate), out.end(),
                                        [](short sample) { return std::abs(sample) > 3000; });
        EXPECT_NEAR(double(first - out.begin()) / kRate, due, 0.008) << i;
    }
}

// Where a clip was split, the next part goes on at once.
TEST_P(SoundAtSpeed, KeepsItsLevelAndIsSmoothToTheEnd) {
    const auto [speed, curve] = GetParam();
    const std::vector<short> out = atSpeed(speed, curve, sine(440, 2 * kRate));
    for (int ms = 10; ms <= 300; ms += 10) {
        const auto from = out.end() - ms * kRate / 1000;
        EXPECT_GT(loudness({from, from + kRate / 100}), 0.6 * loudness(out)) << ms;
    }
    int kink = 0;
    // The second difference stays small on a smooth wave and jumps at a click: samples 0, 0, 500
    // give 500.
    for (auto sample = out.end() - kRate / 4; sample + 2 < out.end(); ++sample)
        kink = std::max(kink, std::abs(sample[0] - 2 * sample[1] + sample[2]));
    EXPECT_LT(kink, 100);
}

// Damaged headers claim any.
TEST_P(SoundAtSpeed, EndsAtAnySampleRate) {
    const auto [speed, curve] = GetParam();
    // atSpeed itself checks the lengths; at rate 1 the whole input is just 15 samples.
    for (const int rate : {1, 9, 30})
        atSpeed(speed, curve, std::vector<short>(15 * rate, 3000), rate);
}

INSTANTIATE_TEST_SUITE_P(All, SoundAtSpeed,
                         testing::Combine(testing::Values(0.25, 0.5, 0.8, 1.7, 4.0),
                                          testing::Bool()));

TEST(VoiceChanger, RaisesThePitchAndKeepsTheLength) {
    SndVoiceChanger filter;
    const AVSampleAttributes format(AV_SAMPLE_FMT_S16, kRate, 1);
    filter.setAudioParameter(format, format);
    filter.setPitchTempoRate(1.5, 1, 1);
    const std::vector<short> wave = sine(400, 2 * kRate);
    std::vector<short> out(wave.size() * 2);
    filter.setSampleFormat(format);
    filter.pushAudioPackedData(reinterpret_cast<uint8_t*>(const_cast<short*>(wave.data())),
                               int(wave.size() * 2));
    filter.push(nullptr);
    out.resize(
        filter.recvAudioPackedData(reinterpret_cast<uint8_t*>(out.data()), int(out.size() * 2)) /
        2);
    EXPECT_NEAR(double(out.size()), 2 * kRate, kRate / 20);
    EXPECT_NEAR(frequency(out), 600, 8);
}

TEST(VoiceChanger, ChangesRawSoundPieceByPieceEitherWay) {
    constexpr int kPiece = 1000;
    for (const bool soundTouch : {true, false}) {
        VoiceChangerHandler changer(soundTouch);
        changer.setTone(1.5, 1, 1);
        changer.setAudioParameters({AV_SAMPLE_FMT_S16, kRate, 1}, {AV_SAMPLE_FMT_S16, 48000, 1});
        std::vector<short> wave = sine(400, 3 * kRate);
        std::vector<short> out(4 * 48000);
        int filled = 0;
        for (int at = 0; at + kPiece <= int(wave.size()); at += kPiece) {
            changer.put(reinterpret_cast<uint8_t*>(&wave[at]), kPiece * 2);
            // receive works in bytes and filled in samples, hence the factors of 2.
            filled += changer.receive(reinterpret_cast<uint8_t*>(&out[filled]),
                                      int(out.size() - filled) * 2) /
                      2;
        }
        out.resize(filled);
        EXPECT_NEAR(filled, 3 * 48000, 48000 / 4) << soundTouch;  // the rest is still inside
        // frequency reckons with kRate, but this sound has 48000 samples a second, so the result
        // is scaled.
        EXPECT_NEAR(frequency(out) * 48000 / kRate, 600, 10) << soundTouch;
    }
}
