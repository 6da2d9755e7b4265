#include "kestrom/host/SpeedInterface.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <iterator>
#include <numbers>
#include <set>
#include <string>
#include <vector>

#include "kestrom/media/speed/SndVariantSpeed.h"
#include "kestrom/media/speed/SndVoiceChanger.h"
#include "kestrom/media/speed/VariantSpeedCalculator.h"
#include "kestrom/media/speed/VoiceChangerHandler.h"
#include "tests/support/Fixtures.h"
#include "tests/support/LavfiSource.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

constexpr int kRate = 44100;

std::vector<short> sine(double hertz, int samples) {
    std::vector<short> wave(samples);
    for (int i = 0; i < samples; ++i)
        wave[i] = short(12000 * std::sin(2 * std::numbers::pi * hertz * i / kRate));
    return wave;
}

double frequency(const std::vector<short>& wave) {
    int rising = 0;
    for (size_t i = 1; i < wave.size(); ++i) rising += wave[i - 1] < 0 && wave[i] >= 0;
    return double(rising) * kRate / wave.size();
}

double loudness(const std::vector<short>& wave) {
    double sum = 0;
    for (const short sample : wave) sum += double(sample) * sample;
    return std::sqrt(sum / wave.size());
}

// All sound of a filter description in 16 bits; with the time behind its last sample.
struct Sound {
    explicit Sound(const std::string& description) {
        LavfiSource source(description, false);
        while (const AVFramePtr frame = source.next()) {
            const auto* data = reinterpret_cast<const short*>(frame->data[0]);
            wave.insert(wave.end(), data, data + frame->nb_samples * frame->channels);
            end = frame->pts + int64_t(frame->nb_samples) * 1000000 / frame->sample_rate;
        }
    }
    std::vector<short> wave;
    int64_t end = 0;
};

std::vector<short> playAlong(const std::string& curve, const std::vector<short>& wave) {
    void* const speed = varSpeed_createWithPointsStr(curve.c_str());
    varSpeed_setAudioParameters(speed, kRate, 1);
    varSpeed_seek(speed, 0);
    std::vector<short> out;
    const auto receive = [&] {
        const size_t used = out.size();
        out.resize(used + varSpeed_getOutputSize(speed));
        varSpeed_receive(speed, out.data() + used, int(out.size() - used));
    };
    for (size_t i = 0; i < wave.size(); i += 1000) {
        varSpeed_put(speed, wave.data() + i, int(std::min<size_t>(1000, wave.size() - i)));
        receive();
    }
    varSpeed_eof(speed);
    receive();
    varSpeed_release(speed);
    return out;
}

double frameRateOut(const std::string& description, std::set<int64_t>& times) {
    LavfiSource source(description, true);
    int frames = 0;
    while (const AVFramePtr frame = source.next()) {
        times.insert(frame->pts);
        ++frames;
    }
    return frames;
}

}  // namespace

TEST(SpeedCurve, SoundKeepsItsPitchAndHasTheCurvesLength) {
    struct Case {
        const char* curve;
        int changes;  // of speed, each of which may round to a whole sample
    };
    for (const auto& [curve, changes] :
         {Case{"ver=1;unit=ms;0=2000;4000=2000", 2}, Case{"ver=1;unit=ms;0=500;4000=500", 2},
          Case{"ver=1;unit=ms;0=500;2000=3000;4000=1000", 40}}) {
        const std::vector<short> out = playAlong(curve, sine(440, 4 * kRate));
        const int64_t expected = VariantSpeedCalculator(std::string(curve)).getRealPtsUs(4000000);
        EXPECT_NEAR(double(out.size()), double(expected) * kRate / 1000000, changes) << curve;
        EXPECT_NEAR(frequency(out), 440, 6) << curve;
        EXPECT_NEAR(loudness(out), loudness(sine(440, kRate)), 400) << curve;
    }
}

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

TEST(SpeedInterface, TranslatesInPlaceWithinTheBuffer) {
    std::vector<short> wave = sine(440, kRate);
    void* const touch = sndtouch_create();
    const int bytes = sndtouch_translate(touch, reinterpret_cast<uint8_t*>(wave.data()),
                                         int(wave.size() * 2), kRate, 1, 2.0);
    sndtouch_destroy(touch);
    wave.resize(bytes / 2);
    EXPECT_NEAR(double(wave.size()), kRate / 2, kRate / 10);
    EXPECT_NEAR(frequency(wave), 440, 10);
    EXPECT_EQ(sndtouch_put(nullptr, nullptr, 5) + varSpeed_getOutputSize(nullptr), 0);
}

TEST(SpeedFilters, SoundAndPicturesStayInStepForAMinute) {
    registerSpeedFilters();
    const std::string curve = "st=0.000:vsp=ver=1Funit=msF0E1000F20000E3000F40000E500F60000E1500";
    const Sound sound("sine=440:d=60,aformat=s16:sample_rates=44100,avariantspeed=" + curve);
    std::set<int64_t> times;
    frameRateOut("testsrc=s=32x32:r=25:d=60,settb=1/90000,variantspeed=" + curve, times);
    EXPECT_EQ(times.size(), 60 * 25);
    const VariantSpeedCalculator same("ver=1;unit=ms;0=1000;20000=3000;40000=500;60000=1500");
    EXPECT_NEAR(double(*times.rbegin()), double(same.getRealPtsUs(60000000 - 40000)), 20);
    EXPECT_NEAR(double(sound.end), double(same.getRealPtsUs(60000000)), 10000);
    EXPECT_NEAR(frequency(sound.wave), 440, 5);

    const Sound fast("sine=440:d=4,aformat=s16:sample_rates=44100,asndtouch=speed=2.00000");
    EXPECT_NEAR(double(fast.end), 2000000, 30000);
    EXPECT_NEAR(frequency(fast.wave), 440, 8);
}

TEST(FFmpegAdditions, MixKeepsLevelsWhenAsked) {
    const std::string tones =
        "sine=300:d=1,aformat=flt[a];sine=900:d=1,aformat=flt[b];[a][b]amix=inputs=2";
    const double one = loudness(Sound("sine=300:d=1,aformat=s16").wave);
    EXPECT_NEAR(loudness(Sound(tones + ":normal=0,aformat=s16").wave) / one, std::sqrt(2), 0.02);
    EXPECT_NEAR(loudness(Sound(tones + ":normal=0:fix_scale=0.5,aformat=s16").wave) / one,
                std::sqrt(0.5), 0.02);
    EXPECT_NEAR(loudness(Sound(tones + ",aformat=s16").wave) / one, std::sqrt(0.5), 0.02);
}

TEST(FFmpegAdditions, FrameRatesOnlyDropFramesWhenAsked) {
    struct Case {
        int input;
        int64_t step;  // us from one frame to the next
        size_t frames;
    };
    for (const auto& [input, step, frames] : {Case{15, 66667, 30}, Case{60, 33333, 60}}) {
        std::set<int64_t> times;
        const double written = frameRateOut(
            "testsrc=s=32x32:d=2:r=" + std::to_string(input) + ",fps=fps=30:noneed_dup=1", times);
        EXPECT_EQ(times.size(), written);
        EXPECT_NEAR(times.size(), frames, 1) << input;
        EXPECT_NEAR(double(*std::next(times.begin())), double(step), 1) << input;
    }
}

TEST(FFmpegAdditions, ScalesFastAndRefusesEmptySizes) {
    LavfiSource scaled("testsrc=s=320x240:d=0.1,format=nv12,libyuv=w=160:h=90", true);
    const AVFramePtr frame = scaled.next();
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->width, 160);
    EXPECT_EQ(frame->height, 90);
    EXPECT_EQ(frame->format, AV_PIX_FMT_NV12);
    EXPECT_FALSE(LavfiSource("testsrc=s=320x240:d=0.1,format=nv12,libyuv=w=0:h=90", true).next());
}

TEST(FFmpegAdditions, ABlurredPictureScoresHigher) {
    const auto score = [](const std::string& blur) {
        LavfiSource source("testsrc2=s=640x360:d=0.1," + blur +
                               "blurdetect=block_width=32:block_height=32:block_pct=80",
                           true);
        const AVFramePtr frame = source.next();
        return std::stod(av_dict_get(frame->metadata, "lavfi.blur", nullptr, 0)->value);
    };
    const double sharp = score(""), soft = score("gblur=2,"), softest = score("gblur=5,");
    EXPECT_GT(soft, 1.5 * sharp);
    EXPECT_GT(softest, 1.3 * soft);
}

// Puts boxes into the picture track's description, behind the box "avcC", as phones write them.
static std::string describeFurther(std::string movie, const std::string& boxes) {
    const auto sizeAt = [&](size_t box) {
        uint32_t size = 0;
        for (int i = 0; i < 4; ++i) size = size << 8 | uint8_t(movie[box + i]);
        return size;
    };
    size_t from = movie.rfind("moov") - 4;  // it lies behind the samples, so nothing else moves
    for (const char* type : {"moov", "trak", "mdia", "minf", "stbl", "stsd", "avc1", "avcC"}) {
        const size_t box = movie.find(type, from) - 4;
        from = box + 4;
        if (std::string(type) == "avcC") return movie.insert(box + sizeAt(box), boxes);
        const uint32_t size = sizeAt(box) + uint32_t(boxes.size());
        for (int i = 0; i < 4; ++i) movie[box + i] = char(size >> (24 - 8 * i));
    }
    return movie;
}

TEST(FFmpegAdditions, TheReaderKeepsWhatPhonesSayOfTheirPictures) {
    const std::string vision(24, '\x01'), ambience("\0\1\2\3\4\5\6\7", 8);
    std::ifstream in(fixture("numbers.mp4"), std::ios::binary);
    const std::string path = temporaryFile("phone.mp4");
    std::ofstream(path, std::ios::binary)
        << describeFurther({std::istreambuf_iterator<char>(in), {}}, std::string("\0\0\0\x20"
                                                                                 "dvcC",
                                                                                 8) +
                                                                         vision +
                                                                         std::string("\0\0\0\x10"
                                                                                     "amve",
                                                                                     8) +
                                                                         ambience);
    MediaFile file(path);
    const auto sideData = [&](int type) {
        int size = 0;
        const uint8_t* data = av_stream_get_side_data(file.stream(AVMEDIA_TYPE_VIDEO),
                                                      AVPacketSideDataType(type), &size);
        return std::string(data, data + size);
    };
    EXPECT_EQ(sideData(30), vision);
    EXPECT_EQ(sideData(32), ambience);
    EXPECT_EQ(file.decode(AVMEDIA_TYPE_VIDEO).size(), 300U);
}

TEST(FFmpegAdditions, TheReaderTellsATracksLengthAndKeyFrames) {
    const MediaFile file(fixture("numbers.mp4"));
    const AVDictionary* facts = file.stream(AVMEDIA_TYPE_VIDEO)->metadata;
    EXPECT_STREQ(av_dict_get(facts, "mov_s_duration", nullptr, 0)->value, "10000");
    EXPECT_STREQ(av_dict_get(facts, "mov_s_keyframes", nullptr, 0)->value, "10");
}
