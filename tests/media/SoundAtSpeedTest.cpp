#include <gtest/gtest.h>

#include <vector>

#include "kestrom/media/speed/SndVariantSpeed.h"
#include "kestrom/media/speed/SndVoiceChanger.h"
#include "kestrom/media/speed/VoiceChangerHandler.h"
#include "tests/support/Tones.h"

using namespace duzevuzuve;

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
        EXPECT_EQ(filter.push(nullptr), AVERROR_EOF);
        EXPECT_NEAR(double(out.size()), 2 * kRate, 600);
        EXPECT_NEAR(frequency(out), changePitch ? 600 : 300, 6);
    }
}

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
            filled += changer.receive(reinterpret_cast<uint8_t*>(&out[filled]),
                                      int(out.size() - filled) * 2) /
                      2;
        }
        out.resize(filled);
        EXPECT_NEAR(filled, 3 * 48000, 48000 / 4) << soundTouch;  // the rest is still inside
        EXPECT_NEAR(frequency(out) * 48000 / kRate, 600, 10) << soundTouch;
    }
}
