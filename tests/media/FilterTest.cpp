/*
 * Runs pictures and sound through the filter classes and checks the filter texts that other code
 * builds for them. A filter is fed with push and emptied with recv, or does both at once with a
 * receiver; a null frame or filterEOF() marks the end, after which only flush() makes it usable
 * again. The frames are made by hand, and picture() leaves the pixels unset because only sizes,
 * formats and times are looked at. Times are in microseconds.
 */
#include <gtest/gtest.h>

#include <vector>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/filter/FFmpegStreamFilter.h"
#include "kestrom/media/filter/FilterDescriptions.h"
#include "kestrom/media/filter/SafeFilter.h"
#include "kestrom/media/filter/VolumeAdjuster.h"
#include "kestrom/media/speed/VoiceParameters.h"

using namespace duzevuzuve;

namespace {

AVFramePtr picture(int width, int height, int64_t pts, AVPixelFormat format = AV_PIX_FMT_YUV420P) {
    AVFramePtr frame = newAVFrame();
    avframe_get_video_buffer(frame.get(), width, height, format);
    frame->pts = pts;
    return frame;
}

AVFramePtr sound(int samples, int16_t value, int64_t pts = 0) {
    AVFramePtr frame = newAVFrame();
    avframe_get_audio_buffer(frame.get(), {AV_SAMPLE_FMT_S16, 44100, 2}, samples);
    // Stereo samples lie side by side in one plane, so there are two values for each.
    std::fill_n(reinterpret_cast<int16_t*>(frame->data[0]), 2 * samples, value);
    frame->pts = pts;
    return frame;
}

struct Collector : AVStreamFilterDataReceiver {
    void onAVStreamFilterReceived(AVStreamFilter*, AVFrame* frame) override {
        times.push_back(frame->pts);
    }
    std::vector<int64_t> times;
};

}  // namespace

TEST(FFmpegStreamFilter, FollowsTheInputsFormatAndKeepsTimes) {
    FFmpegStreamFilter half("scale=iw/2:ih/2", true);
    EXPECT_EQ(half.push(nullptr), AVERROR_EOF) << "nothing to end yet";
    // The second width arrives without a flush, so the filter has to adapt to the new input by
    // itself.
    for (const int width : {64, 128}) {
        ASSERT_EQ(half.push(picture(width, 64, 40000).get()), 0);
        const AVFramePtr out = newAVFrame();
        ASSERT_EQ(half.recv(out.get()), 0);
        EXPECT_EQ(out->width, width / 2);
        EXPECT_EQ(out->pts, 40000);
        EXPECT_EQ(half.outputFormat().width, width / 2);
    }
    EXPECT_EQ(half.push(sound(16, 0).get()), AVERROR_EOF) << "sound ends a picture filter";
    // Once ended, the filter refuses even the right kind of frame until it is flushed.
    EXPECT_EQ(half.push(picture(64, 64, 0).get()), AVERROR_EOF);
    half.flush();
    EXPECT_EQ(half.push(picture(64, 64, 0).get()), 0);
}

TEST(FFmpegStreamFilter, HandsOnEverythingAtTheEnd) {
    Collector collector;
    FFmpegStreamFilter slower("fps=10", true);
    // Thirty frames cover one second, which at 10 a second gives 10 frames, from 0 to 900000.
    for (int i = 0; i < 30; i++)
        EXPECT_GE(slower.filterPushRecv(picture(64, 64, i * 33333).get(), &collector), 0);
    // The fps filter holds a frame back until it knows the next one, so the end has to bring out
    // the rest.
    EXPECT_EQ(slower.filterEOF(&collector), 0);
    ASSERT_EQ(collector.times.size(), 10U);
    EXPECT_EQ(collector.times.back(), 900000);
}

TEST(FFmpegStreamFilter, FailsOnDescriptionsItCantRun) {
    // In turn: a filter with two outputs, one that doesn't exist, and one with a width that isn't
    // a number.
    for (const char* description : {"split", "nosuchfilter", "scale=w=wide"}) {
        FFmpegStreamFilter filter(description, true);
        const int result = filter.push(picture(64, 64, 0).get());
        EXPECT_LT(result, 0) << description;
        // EAGAIN would tell the caller to send more and EOF that all is done, so a real failure
        // must be neither.
        EXPECT_NE(result, AVERROR(EAGAIN));
        EXPECT_NE(result, AVERROR_EOF);
    }
}

TEST(VolumeAdjuster, ChangesTheRunningGraph) {
    const AVSampleAttributes format(AV_SAMPLE_FMT_S16, 44100, 2);
    VolumeAdjuster volume(format, format);
    std::vector<int16_t> loudness;
    const AVFramePtr out = newAVFrame();
    // One adjuster serves all three gains, so each change has to reach a graph that is already
    // running: 1000 becomes 500, then 250.
    for (const float gain : {1.0F, 0.5F, 0.25F}) {
        volume.setVolume(gain);
        ASSERT_EQ(volume.push(sound(64, 1000).get()), 0);
        ASSERT_EQ(volume.recv(out.get()), 0);
        loudness.push_back(reinterpret_cast<int16_t*>(out->data[0])[9]);
        // The frame has to be empty before it receives again.
        av_frame_unref(out.get());
    }
    EXPECT_EQ(loudness, (std::vector<int16_t>{1000, 500, 250}));
    EXPECT_EQ(volume.description(),
              "volume=0.250000,aformat=sample_rates=44100:sample_fmts=s16:channel_layouts=stereo");
}

TEST(AVStreamFilter, TakesAndGivesSoundAsBytes) {
    const AVSampleAttributes in(AV_SAMPLE_FMT_S16, 44100, 2);
    AudioFFmpegStreamFilter toMono(in, {AV_SAMPLE_FMT_S16, 44100, 1});
    std::vector<int16_t> stereo(2 * 300, 1200);
    auto* bytes = reinterpret_cast<uint8_t*>(stereo.data());
    // 400 bytes are 100 stereo samples of 4 bytes each.
    for (int i = 0; i < 3; i++) ASSERT_EQ(toMono.pushAudioPackedData(bytes + i * 400, 400), 0);
    EXPECT_EQ(toMono.pushAudioPackedData(bytes, 0), 0) << "no bytes aren't the end";
    const AVFramePtr first = newAVFrame();
    ASSERT_EQ(toMono.recv(first.get()), 0);
    EXPECT_EQ(first->pts, 0);
    av_frame_unref(first.get());
    ASSERT_EQ(toMono.recv(first.get()), 0);
    // 100 / 44100 s is about 2267 us; the time is counted from the samples, as bytes carry none.
    EXPECT_NEAR(double(first->pts), 2267, 1) << "100 samples later";
    ASSERT_EQ(toMono.pushAudioPackedData(bytes, 400), 0);
    std::vector<int16_t> mono(500);
    // Two of the four portions went out as frames above. The other two are 200 bytes each in mono,
    // so this read takes one whole and 50 bytes of the next, and the second read gets the last 150
    // of the 750 it asks for.
    EXPECT_EQ(toMono.recvAudioPackedData(reinterpret_cast<uint8_t*>(mono.data()), 250), 250);
    EXPECT_EQ(toMono.recvAudioPackedData(reinterpret_cast<uint8_t*>(mono.data()) + 250, 750), 150);
    EXPECT_EQ(mono[199], 1200);
}

TEST(FilterDescriptions, SayOnlyWhatIsToBeDone) {
    const AVFramePtr yuv = picture(1280, 720, 0);
    const AVFramePtr rgba = picture(1280, 720, 0, AV_PIX_FMT_RGBA);
    // "null" is FFmpeg's filter that changes nothing, so the text can go into a graph even when
    // there is nothing to do.
    EXPECT_EQ(getFFmpegImageScaleDesc(yuv.get(), 1280, 720), "null");
    EXPECT_EQ(getFFmpegImageScaleDesc(yuv.get(), 640, 360), "libyuv=width=640:height=360");
    EXPECT_EQ(getFFmpegImageScaleDesc(rgba.get(), 640, 360), "scale=640:360:flags=bilinear");
    EXPECT_EQ(getFFmpegImageFormatDesc(yuv.get(), AV_PIX_FMT_YUV420P), "null");
    EXPECT_EQ(getFFmpegImageFormatDesc(yuv.get(), AV_PIX_FMT_RGBA), "format=pix_fmts=rgba");
    // Half a turn is the same as mirroring both ways.
    EXPECT_EQ(getFFmpegImageRotateDesc(yuv.get(), kOrientation180), "hflip,vflip");
    EXPECT_EQ(getFFmpegImageRotateDesc(yuv.get(), kOrientation0), "null");
}

TEST(FilterDescriptions, WideColoursAreConvertedWhereFfmpegCan) {
    struct Case {
        AVColorPrimaries primaries;
        AVColorTransferCharacteristic transfer;
        AVColorSpace matrix;
        bool convert;
    };
    for (const Case& c : {
             Case{AVCOL_PRI_BT709, AVCOL_TRC_BT709, AVCOL_SPC_BT709, false},
             Case{AVCOL_PRI_BT2020, AVCOL_TRC_BT2020_10, AVCOL_SPC_BT2020_NCL, true},
             Case{AVCOL_PRI_BT2020, AVCOL_TRC_SMPTE2084, AVCOL_SPC_BT2020_NCL, false},
         }) {
        // The frame has no pixels; the decision rests on its colour tags.
        const AVFramePtr frame = newAVFrame();
        frame->color_primaries = c.primaries;
        frame->color_trc = c.transfer;
        frame->colorspace = c.matrix;
        EXPECT_EQ(needDoColorSpaceConvert(frame.get()), c.convert) << c.transfer;
    }
}

TEST(SafeFilter, GivesOneFrameForEach) {
    SafeFilter filter("scale=32:32");
    const AVFramePtr frame = picture(64, 64, 7);
    const AVFrame* out = filter.sendRecvFrame(frame.get());
    ASSERT_TRUE(out);
    EXPECT_EQ(out->width, 32);
    // FFmpeg can take over a frame's data when it is sent into a graph, but the caller's frame
    // must keep its own.
    EXPECT_TRUE(frame->data[0]);
    EXPECT_FALSE(SafeFilter("nosuchfilter").sendRecvFrame(frame.get()));
}

TEST(VoiceParameters, ClampAndWordThemselves) {
    // Each value is past its limit and is brought back to it: 20 to 12, -80 to -50 and 150 to 100.
    const VoiceToneParameter tone(20, -80, 150);
    EXPECT_EQ(tone.pitchSemiTones(), 12);
    EXPECT_EQ(tone.tempoChange(), -50);
    EXPECT_EQ(tone.rateChange(), 100);
    // Twelve semitones are an octave, which doubles the frequency: 2^(12/12) = 2.
    EXPECT_DOUBLE_EQ(VoiceToneParameter::pitchConvert(12), 2);

    const auto words = [](double tempo) {
        return VoiceChangerParameter(1, tempo, 1).getFFmpegVoiceFilterString(44100);
    };
    EXPECT_EQ(words(1), "asetrate=44100,atempo=1.000000");
    // A large change is split into steps between 0.5 and 2 whose product is the tempo: 2 * 1.5 =
    // 3, and below, 0.5 * 0.5 = 0.25.
    EXPECT_EQ(words(3), "asetrate=44100,atempo=2.000000,atempo=1.500000");
    EXPECT_EQ(words(0.25), "asetrate=44100,atempo=0.500000,atempo=0.500000");
    EXPECT_FALSE(VoiceChangerParameter(0.5, 1, 2).setSpeed(2));
}
