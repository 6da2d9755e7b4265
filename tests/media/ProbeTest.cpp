/*
 * Tests what can be learnt of media before it is played: the facts in MediaInfo and whether they
 * call for transcoding, the streams and key frames that AVDemuxer finds, the size at which a
 * picture is shown, and the kind of a source. MediaInfo is filled by updateInfo from a file or,
 * where just the rules are tested, by hand; the mediaInfo_ functions then judge it. A demuxer has
 * to be prepared before it is asked anything.
 */
#include <gtest/gtest.h>

#include <tuple>
#include <vector>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/demux/MediaInfo.h"
#include "kestrom/media/demux/SourceType.h"
#include "kestrom/media/demux/VideoStreamGeometry.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"

using namespace duzevuzuve;

TEST(MediaInfo, TellsWhatAFileHolds) {
    struct Case {
        const char* file;
        // A codec of 0 is FFmpeg's AV_CODEC_ID_NONE: the file has no such stream.
        int audioCodec, videoCodec;
        int width;
        double fps, seconds;
        int rotation;
    };
    for (const Case& c : {
             Case{"bframes.mp4", AV_CODEC_ID_AAC, AV_CODEC_ID_H264, 320, 25, 4, 0},
             Case{"bframes.mov", AV_CODEC_ID_AAC, AV_CODEC_ID_H264, 320, 25, 4, 1},
             Case{"bframes.mkv", AV_CODEC_ID_AAC, AV_CODEC_ID_H264, 320, 25, 4, 0},
             Case{"bframes.ts", AV_CODEC_ID_AAC, AV_CODEC_ID_H264, 320, 25, 4, 0},
             Case{"vp9.webm", AV_CODEC_ID_OPUS, AV_CODEC_ID_VP9, 320, 25, 4, 0},
             Case{"video_only.mp4", 0, AV_CODEC_ID_H264, 318, 25, 2, 0},
             Case{"late_end.mp4", AV_CODEC_ID_AAC, AV_CODEC_ID_H264, 320, 25, 5, 0},
             Case{"cover.mp3", AV_CODEC_ID_MP3, AV_CODEC_ID_MJPEG, 320, 25, 3, 0},
             Case{"sound.wav", AV_CODEC_ID_PCM_S16LE, 0, 0, 0, 3, 0},
         }) {
        SCOPED_TRACE(c.file);
        MediaInfo info;
        info.updateInfo(fixture(c.file));
        EXPECT_TRUE(mediaInfo_Valid(info));
        EXPECT_EQ(info.audioCodecId, c.audioCodec);
        EXPECT_EQ(info.videoCodecId, c.videoCodec);
        EXPECT_EQ(info.width, c.width);
        EXPECT_FLOAT_EQ(info.frameRate, float(c.fps));
        EXPECT_NEAR(double(mediainfo_MediaDuration(info)) / 1e6, c.seconds, 0.1);
        EXPECT_EQ(info.rotation, c.rotation);
        // cover.mp3 has a video codec, but its picture is attached to the song, so the file must
        // not count as containing video.
        EXPECT_EQ(mediaInfo_ContainVideo(info), c.videoCodec && !info.attachedPicture);
    }
}

// No other picture tells its format.
TEST(MediaInfo, LooksAtTheFirstPicture) {
    // testsrc2 gives 25 pictures a second by default, so six seconds have 150, and -g 1000 asks
    // for no further key frame among them.
    MediaInfo info;
    info.updateInfo(makeMedia("one_key.webm",
                              "-f lavfi -i testsrc2=s=160x96:d=6 -g 1000 -c:v libvpx-vp9 "
                              "-deadline realtime -cpu-used 8"));
    EXPECT_EQ(info.pixelFormat, AV_PIX_FMT_YUV420P);
}

TEST(MediaInfo, StaysInvalidWithoutAFile) {
    for (const std::string& path : {std::string(), fixture("missing.mp4"), fixture("made")}) {
        MediaInfo info;
        info.updateInfo(path);
        EXPECT_FALSE(info.valid);
        EXPECT_FALSE(mediaInfo_Valid(info));
    }
}

TEST(MediaInfo, SaysWhatPhonesCantPlay) {
    MediaInfo info;
    // No file is read here. Each step below keeps the fields that earlier ones set, so moving a
    // line changes what the later checks see.
    info.valid = info.audioStreamValid = info.audioCodecValid = info.audioFormatValid = true;
    info.videoStreamValid = info.videoCodecValid = info.videoFormatValid = true;
    info.audioCodecId = AV_CODEC_ID_AAC;
    info.videoCodecId = AV_CODEC_ID_H264;
    info.containerName = "mov,mp4,m4a,3gp,3g2,mj2";
    EXPECT_FALSE(mediaInfo_NeedTranscode(info));
    info.containerName = "avi";
    EXPECT_TRUE(mediaInfo_NeedTranscodeVideo(info));
    info.containerName = "mov,mp4,m4a,3gp,3g2,mj2";
    info.audioProfile = FF_PROFILE_AAC_HE;
    EXPECT_TRUE(mediaInfo_NeedTranscodeAudio(info));
    EXPECT_FALSE(mediaInfo_NeedTranscodeAudio_SMALL(info));
    info.videoCodecId = AV_CODEC_ID_VP9;
    EXPECT_TRUE(mediaInfo_NeedTranscodeVideo(info));

    // Without a frame size the duration is 0. With one, 1024 samples at 44100 a second last 23.2
    // ms, given as 23.
    info.sampleRate = 44100;
    EXPECT_EQ(mediaInfo_ACodecFrameDurationMs(info), 0);
    info.frameSize = 1024;
    EXPECT_EQ(mediaInfo_ACodecFrameDurationMs(info), 23);
    info.frameSize = 0;
    info.audioCodecId = AV_CODEC_ID_OPUS;
    EXPECT_EQ(mediaInfo_ACodecFrameDurationMs(info), 10000);
}

TEST(MediaInfo, MergedSoundIsAsGoodAsTheBest) {
    // merged gathers all inputs, so each result depends on those before. 96000 for a single
    // channel gives 192000, the 128000 in stereo that follows doesn't lower it, and 900000 is held
    // to 300000. The sample rate stays at 48000 when 44100 comes in.
    AudioOutputPropCtrl merged;
    EXPECT_EQ(merged.getBitRate(), 128000);
    MediaInfo input;
    input.valid = input.audioStreamValid = input.audioCodecValid = input.audioFormatValid = true;
    for (const auto& [bitRate, channels, sampleRate, expected] :
         {std::tuple(96000, 1, 48000, 192000), std::tuple(128000, 2, 44100, 192000),
          std::tuple(900000, 2, 44100, 300000)}) {
        input.audioBitRate = bitRate;
        input.channels = channels;
        input.sampleRate = sampleRate;
        merged.update(input);
        EXPECT_EQ(merged.getBitRate(), expected);
        EXPECT_EQ(merged.sampleRate, 48000);
    }
}

TEST(AVDemuxer, DescribesTheMedia) {
    const auto demuxer = AVDemuxer::createDemuxer("file://" + fixture("audio_only.m4a"));
    ASSERT_EQ(demuxer->prepare(kDemuxBoth), 0);
    // duration() is in microseconds, the text in milliseconds.
    EXPECT_EQ(demuxer->getVideoInfo(false),
              "acodec:aac;channels:1;duration:" + std::to_string(demuxer->duration() / 1000) +
                  ";samplerate:44100");
    // A discarded stream is as good as absent: hasStream denies it and read gives nothing.
    demuxer->discardStream(true);
    EXPECT_FALSE(demuxer->hasStream(true));
    const AVPacketPtr packet = newAVPacket();
    EXPECT_FALSE(demuxer->read(packet.get(), true));

    const auto cover = AVDemuxer::createDemuxer(fixture("cover.mp3"));
    ASSERT_EQ(cover->prepare(kDemuxBoth), 0);
    EXPECT_FALSE(cover->hasStream(false)) << "a cover is no film";
    cover->close();
    EXPECT_EQ(cover->prepare(kDemuxBoth), 0) << "a closed file opens again";
    EXPECT_EQ(AVDemuxer::createDemuxer("")->prepare(kDemuxBoth), -1);
}

TEST(AVDemuxer, GivesUpSoundThatNeverComes) {
    // The sound ends long before the picture: reading on for it must not keep the whole file.
    const auto demuxer = AVDemuxer::createDemuxer(fixture("late_picture.mkv"));
    ASSERT_EQ(demuxer->prepare(kDemuxBoth), 0);
    const AVPacketPtr packet = newAVPacket();
    while (demuxer->read(packet.get(), true)) av_packet_unref(packet.get());
    // No discardStream was called, so the demuxer dropped the sound itself. The 250 pictures below
    // show that those it passed while looking for sound were kept.
    EXPECT_FALSE(demuxer->hasStream(true));
    int pictures = 0;
    for (; demuxer->read(packet.get(), false); av_packet_unref(packet.get())) pictures++;
    EXPECT_EQ(pictures, 250);
}

TEST(AVDemuxer, TimesKeyFramesThatTheFileLeavesUntimed) {
    const auto demuxer = AVDemuxer::createDemuxer(fixture("sparse.mpg"));
    ASSERT_EQ(demuxer->prepare(kDemuxVideo), 0);
    std::vector<int64_t> times;
    // The range covers the whole film, whose three key frames are expected near 0, 2 and 4 s.
    ASSERT_TRUE(demuxer->findKeyFrameTimes({0, duzevuzuve::kUnboundedEnd}, times));
    ASSERT_EQ(times.size(), 3U);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(double(times[i]), 2e6 * i, 100000) << i;
}

TEST(VideoStreamGeometry, ShowsSquarePixelsWithinTheCodedSize) {
    // The shown size never exceeds the coded one: wide pixels reduce the height, narrow ones the
    // width. 720x576 at 16:15 gets a height of 576 * 15 / 16 = 540; at 64:45 it would be 405 and
    // becomes the even 404; 720x480 at 8:9 gets a width of 640. 0:1, FFmpeg's mark for an unknown
    // ratio, counts as square, and so does 100:99, which is nearly so.
    struct Case {
        int width, height;
        AVRational pixel;
        int shownWidth, shownHeight;
    };
    for (const Case& c : {
             Case{720, 576, {16, 15}, 720, 540},
             Case{720, 576, {64, 45}, 720, 404},
             Case{720, 576, {1, 1}, 720, 576},
             Case{720, 576, {0, 1}, 720, 576},
             Case{1440, 1080, {4, 3}, 1440, 810},
             Case{720, 480, {8, 9}, 640, 480},
             Case{640, 480, {100, 99}, 640, 480},
             Case{0, 0, {1, 1}, 0, 0},
         }) {
        AVFormatContext* context = avformat_alloc_context();
        AVStream* stream = avformat_new_stream(context, nullptr);
        stream->sample_aspect_ratio = c.pixel;
        // -1 can't be a result, so an output left unwritten would show even where 0 is expected.
        int width = -1;
        int height = -1;
        vieostream_get_display_size(context, stream, c.width, c.height, &width, &height);
        EXPECT_EQ(width, c.shownWidth) << c.width << " " << c.pixel.num;
        EXPECT_EQ(height, c.shownHeight) << c.width << " " << c.pixel.num;
        avformat_free_context(context);
    }
}

TEST(SourceType, IsSeenFromTheNameOrTheFile) {
    const std::string uri = "content://media/external/";
    // A missing file is judged by its name, in capitals or not. In one that exists the content can
    // decide: still.webp and animated.webp share an ending, and film has none. A content URI tells
    // its kind by video or audio in the path; a bare number tells nothing.
    for (const auto& [path, type] : std::vector<std::pair<std::string, SourceType>>{
             {"/a/FILM.MP4", kSourceAV},
             {"/a/b.3gp", kSourceAV},
             {"/a/b.flac", kSourceAudio},
             {"ipod-library://item/item?id=7", kSourceAudio},
             {"/missing.gif", kSourceGif},
             {"/missing.png", kSourceImage},
             {fixture("still.png"), kSourceImage},
             {fixture("still.webp"), kSourceImage},
             {fixture("animated.webp"), kSourceWebp},
             {fixture("animated.png"), kSourceApng},
             {uri + "video/9", kSourceAV},
             {uri + "audio/9", kSourceAudio},
             {uri + "9", kSourceNone},
             {"/a/b", kSourceNone},
             {fixture("film"), kSourceAV},
             {fixture("made"), kSourceNone},
         })
        EXPECT_EQ(parseSourceType(path), type) << path;

    // A sticker is narrowed to what the file turns out to be, while a video keeps the type it was
    // given.
    EXPECT_EQ(checkSourceType(fixture("animated.png"), kSourceSticker), kSourceApng);
    EXPECT_EQ(checkSourceType("/a/b.mp4", kSourceVideo), kSourceVideo);
    EXPECT_STREQ(getSourceTypeName(SourceType(42)), "none");
}
