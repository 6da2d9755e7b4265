/*
 * Checks the record that describes a sound or picture format. It derives what an audio format
 * leaves out, words itself as arguments for FFmpeg filters, and takes its values over from frames
 * or from a stream's parameters.
 */
#include "kestrom/core/AVSampleAttributes.h"

#include <gtest/gtest.h>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpegUtils.h"

TEST(AVSampleAttributes, CompletesWhatAnAudioFormatLeavesOut) {
    const AVSampleAttributes stereo(AV_SAMPLE_FMT_FLTP, 44100, 2);
    EXPECT_EQ(stereo.channelLayout, uint64_t(AV_CH_LAYOUT_STEREO));
    // A planar format still counts all its channels: 2 floats of 4 bytes.
    EXPECT_EQ(stereo.frameBytes, 8);

    AVSampleAttributes byLayout;
    // The channel count of 0 is filled in from the layout: 5.1 has 6 channels, and 6 * 2 bytes
    // make a frame of 12.
    byLayout.changeAudioAttr(AV_SAMPLE_FMT_S16, 48000, 0, AV_CH_LAYOUT_5POINT1, true);
    EXPECT_EQ(byLayout.channels, 6);
    EXPECT_EQ(byLayout.frameBytes, 12);

    // With neither channels nor a layout there is nothing to derive from, so both results stay 0.
    const AVSampleAttributes silent(AV_SAMPLE_FMT_FLTP, 44100, 0);
    EXPECT_EQ(silent.channelLayout, 0U);
    EXPECT_EQ(silent.frameBytes, 0);
}

TEST(AVSampleAttributes, WordsItselfForFilters) {
    AVSampleAttributes sound(AV_SAMPLE_FMT_S16, 44100, 2);
    EXPECT_EQ(sound.getAudioFormatString(),
              "aformat=sample_rates=44100:sample_fmts=s16:channel_layouts=stereo");
    // The layout is written as a hex mask; stereo is front left 1 plus front right 2.
    EXPECT_EQ(sound.getAudioBufferArgs(),
              "time_base=1/1000000:sample_rate=44100:sample_fmt=s16:channel_layout=0x3");
    sound.channels = 6;
    // Without a layout the arguments fall back to the channel count.
    sound.channelLayout = 0;
    EXPECT_EQ(sound.getAudioBufferArgs(),
              "time_base=1/1000000:sample_rate=44100:sample_fmt=s16:channels=6");

    AVSampleAttributes picture(AV_PIX_FMT_YUV420P, 640, 360);
    EXPECT_EQ(picture.getVideoFormatString(), "format=pix_fmts=yuv420p");
    // An aspect of 0/0 is no valid fraction, so it is written as 0/1, which FFmpeg reads as
    // unknown.
    picture.sampleAspectRatio = {0, 0};
    EXPECT_EQ(picture.getVideoBufferArgs(),
              "video_size=640x360:pix_fmt=0:time_base=1/1000000:pixel_aspect=0/1");
}

TEST(AVSampleAttributes, FollowsFramesAndTellsThemApart) {
    const AVFramePtr picture = newAVFrame();
    ASSERT_GE(avframe_get_video_buffer(picture.get(), 64, 48, AV_PIX_FMT_NV12), 0);
    const AVFramePtr sound = newAVFrame();
    ASSERT_GE(avframe_get_audio_buffer(sound.get(), 48000, 0, AV_CH_LAYOUT_STEREO,
                                       AV_SAMPLE_FMT_FLTP, 1024),
              0);
    const AVFramePtr neither = newAVFrame();

    AVSampleAttributes format;
    format.updateFromAVFrame(picture.get());
    EXPECT_TRUE(format.equal(picture.get()));
    EXPECT_FALSE(format.equal(sound.get()));
    format.updateFromAVFrame(sound.get());
    EXPECT_TRUE(format.equal(sound.get()));
    // Taking over a sound clears the picture's size, so no stale video fields remain.
    EXPECT_EQ(format.width, 0);
    format.updateFromAVFrame(neither.get());
    EXPECT_TRUE(format.equal(sound.get())) << "a frame without a format changes nothing";
    // The result tells whether anything changed; these values are the ones already held.
    EXPECT_FALSE(format.updateAudioFormat(AV_SAMPLE_FMT_FLTP, 48000, 2));
}

TEST(AVSampleAttributes, TakesTheShownSizeOfAStream) {
    AVStreamParameters stream;
    stream.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_H264);
    stream.codecpar->format = AV_PIX_FMT_YUV420P;
    stream.codecpar->width = 720;
    stream.codecpar->height = 576;
    // The display size differs from the coded 720x576 and is the one that must win.
    stream.displayWidth = 720;
    stream.displayHeight = 540;
    stream.frameRate = {50, 1};
    AVSampleAttributes format;
    format.update(stream);
    EXPECT_TRUE(format.equalVideo(AV_PIX_FMT_YUV420P, 720, 540));
    // The stream's rate of 50 is not taken over by the update.
    EXPECT_EQ(format.frameRate.num, 30);
}
