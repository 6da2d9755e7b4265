/*
 * Encodes short synthetic pictures and sounds into real files, then decodes them to see what
 * arrived: frame counts, times, key frames, profiles, colours and loudness. The tests open an
 * encoder and hand it to encodeFile with a LavfiSource. Frames are pushed one by one, while
 * FileWriter receives the packets and passes them to a muxer. The encoder must be open before
 * that, because the muxer is prepared from its stream parameters. The file is complete only once
 * encodeFile has flushed the encoder and closed it.
 */
#include <gtest/gtest.h>

#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/media/encode/AACEncoder.h"
#include "kestrom/media/encode/AVStreamMuxer.h"
#include "kestrom/media/encode/FFmpegVTBEncoder.h"
#include "kestrom/media/encode/GIFEncoder.h"
#include "kestrom/media/encode/LibX2645Encoder.h"
#include "tests/support/LavfiSource.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

// Size and rate must agree with the LavfiSource of the test, so tests with other pictures change
// them, as the GIF test does for its 10 frames a second.
VideoEncSetting smallVideo() {
    VideoEncSetting setting;
    setting.width = 320;
    setting.height = 240;
    setting.framerate = 30;
    return setting;
}

// Writes one stream as its packets come.
class FileWriter : public AVEncodedDataReceiver {
public:
    FileWriter(const AVStreamEncoder& encoder, const std::string& path) : muxer_(path) {
        AVStreamParameters parameters = encoder.getStreamParameters();
        started_ = muxer_.prepare(parameters) && muxer_.start();
    }
    void onEncodedDataRecvCB(AVPacket* packet) override { muxer_.write(packet, 0); }
    // A muxer that could not be prepared or started yields -1, so the failure reaches the caller
    // of encodeFile.
    int close() { return started_ ? muxer_.close() : -1; }

private:
    AVStreamMuxer muxer_;
    bool started_;
};

// Returns -1 as soon as a frame is refused, otherwise the result of closing the file, which the
// tests expect to be 0. If change is set, it may alter a frame or put another in its place before
// encoding.
int encodeFile(AVStreamEncoder& encoder, LavfiSource& source, const std::string& path,
               const std::function<AVFramePtr(AVFramePtr)>& change = {}) {
    FileWriter file(encoder, path);
    while (AVFramePtr frame = source.next()) {
        if (change) frame = change(std::move(frame));
        if (encoder.encodePushRecv(frame.get(), &file) < 0) return -1;
    }
    // Packets that the encoder still holds come out here, so this must precede the closing of the
    // file.
    EXPECT_EQ(encoder.encodeEOF(&file), AVERROR_EOF);
    return file.close();
}

// One row of the table below. An empty codec leaves the choice to the encoder, and H.264 is then
// expected.
struct VideoCase {
    const char* name;
    const char* codec;
    const char* format;
    int rcmode;
    const char* profile;  // asked for
    int writtenProfile;
};

// GoogleTest finds this by argument-dependent lookup; without it, a failure would print the raw
// bytes of the struct.
void PrintTo(const VideoCase& c, std::ostream* out) {
    *out << c.name;
}

class X2645Encoder : public testing::TestWithParam<VideoCase> {};

}  // namespace

TEST_P(X2645Encoder, WritesEveryFrameInTheRightProfile) {
    const VideoCase& c = GetParam();
    VideoEncSetting setting = smallVideo();
    setting.codecname = c.codec;
    setting.pixfmt = av_get_pix_fmt(c.format);
    setting.rcmode = c.rcmode;
    setting.profile = c.profile;
    setting.swbitrate = 800000;
    setting.swmaxrate = 1200000;
    setting.swbufsize = 1600000;
    setting.gopsize = 10;
    LibX2645Encoder encoder;
    ASSERT_TRUE(encoder.open(AV_CODEC_ID_NONE, setting));

    const std::string path = temporaryFile(std::string(c.name) + ".mp4");
    LavfiSource source("testsrc2=s=320x240:r=30:d=1,format=" + std::string(c.format), true);
    ASSERT_EQ(encodeFile(encoder, source, path), 0);

    MediaFile file(path);
    const AVStream* stream = file.stream(AVMEDIA_TYPE_VIDEO);
    ASSERT_TRUE(stream);
    EXPECT_EQ(stream->codecpar->profile, c.writtenProfile);
    EXPECT_EQ(stream->codecpar->format, setting.pixfmt);
    EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_VIDEO), 1.0, 0.0005);
    const auto frames = file.decode(AVMEDIA_TYPE_VIDEO);
    ASSERT_EQ(frames.size(), 30U);
    for (size_t i = 0; i < frames.size(); ++i) {
        // Times are in microseconds: frame 1 is due at 33333. The margin of 60 allows for
        // rounding, but not for frames in the wrong order.
        EXPECT_NEAR(double(frames[i]->pts), double(i) * 1e6 / 30, 60);
        EXPECT_EQ(frames[i]->key_frame, i % 10 == 0) << i;
    }
}

// The pixel format outweighs the profile asked for: yuv420p10le with "baseline" must come out as
// High 10, since baseline holds only eight bits. For yuv420p, an empty profile should give
// Constrained Baseline in H.264 and Main in HEVC. Each name becomes part of a test name and a file
// name, so it must be unique and free of spaces and punctuation.
INSTANTIATE_TEST_SUITE_P(
    Codecs, X2645Encoder,
    testing::Values(
        VideoCase{"h264crf", "libx264", "yuv420p", kRateConstantQuality, "main",
                  FF_PROFILE_H264_MAIN},
        VideoCase{"h264capped", "", "yuv420p", kRateCappedAverage, "high", FF_PROFILE_H264_HIGH},
        VideoCase{"h264average", "", "yuv420p", kRateAverage, "",
                  FF_PROFILE_H264_CONSTRAINED_BASELINE},
        VideoCase{"h264qp", "", "yuv420p", kRateConstantQuantiser, "high", FF_PROFILE_H264_HIGH},
        VideoCase{"h264constant", "", "yuv420p", kRateConstant, "high", FF_PROFILE_H264_HIGH},
        VideoCase{"h264deep", "", "yuv420p10le", kRateAverage, "baseline", FF_PROFILE_H264_HIGH_10},
        VideoCase{"h264wide", "", "yuv422p", kRateAverage, "high", FF_PROFILE_H264_HIGH_422},
        VideoCase{"h264full", "", "yuv444p10le", kRateAverage, "high",
                  FF_PROFILE_H264_HIGH_444_PREDICTIVE},
        VideoCase{"hevccrf", "libx265", "yuv420p", kRateConstantQuality, "", FF_PROFILE_HEVC_MAIN},
        VideoCase{"hevcaverage", "libx265", "yuv420p", kRateAverage, "high", FF_PROFILE_HEVC_MAIN},
        VideoCase{"hevcconstant", "libx265", "yuv420p", kRateConstant, "main",
                  FF_PROFILE_HEVC_MAIN},
        VideoCase{"hevcdeep", "libx265", "yuv420p10le", kRateAverage, "main",
                  FF_PROFILE_HEVC_MAIN_10},
        VideoCase{"hevcwide", "libx265", "yuv422p10le", kRateAverage, "main",
                  FF_PROFILE_HEVC_REXT}),
    [](const auto& info) { return info.param.name; });

TEST(LibX2645Encoder, FindsTheLengthOfAGop) {
    // Encodes 2.1 s at 30 frames a second, which makes 63 frames, and counts the key frames found
    // on decoding.
    const auto gopOf = [](int gopsize, float gopsec) {
        VideoEncSetting setting = smallVideo();
        setting.gopsize = gopsize;
        setting.gopsec = gopsec;
        LibX2645Encoder encoder;
        encoder.open(AV_CODEC_ID_NONE, setting);
        LavfiSource source("testsrc2=s=320x240:r=30:d=2.1,format=yuv420p", true);
        const std::string path = temporaryFile("gop.mp4");
        encodeFile(encoder, source, path);
        int keyFrames = 0;
        for (const auto& frame : MediaFile(path).decode(AVMEDIA_TYPE_VIDEO))
            keyFrames += frame->key_frame;
        return keyFrames;
    };
    EXPECT_EQ(gopOf(0, 1.0F), 3);   // every 30 of 63 frames
    EXPECT_EQ(gopOf(0, 0.1F), 11);  // no shorter than a fifth of the rate: every 6
    // A gopsize above 0 goes before gopsec: key frames come at 0, 25 and 50, where 0.1 s would
    // again give 11.
    EXPECT_EQ(gopOf(25, 0.1F), 3);
}

TEST(LibX2645Encoder, KeepsToItsQuantiser) {
    for (const char* codec : {"libx264", "libx265"}) {
        const auto bytesWith = [codec](int qp) {
            VideoEncSetting setting = smallVideo();
            setting.codecname = codec;
            setting.rcmode = kRateConstantQuantiser;
            setting.qp = qp;
            LibX2645Encoder encoder;
            encoder.open(AV_CODEC_ID_NONE, setting);
            LavfiSource source("testsrc2=s=320x240:r=30:d=1,format=yuv420p", true);
            const std::string path = temporaryFile("quantiser.mp4");
            encodeFile(encoder, source, path);
            // encodeFile has closed the file by now, so the size is final. Both calls may use the
            // same path, because each returns a number before the other starts.
            return std::filesystem::file_size(path);
        };
        // A higher quantiser is coarser and needs fewer bytes. If qp were ignored, both files
        // would be about the same size.
        EXPECT_GT(bytesWith(15), 3 * bytesWith(45)) << codec;
    }
}

// The device's encoder takes pictures from the GPU, and may be missing.
TEST(FFmpegVTBEncoder, EncodesPixelBuffersOrSaysThatItCannot) {
    for (const char* codec : {"libx264", "libx265"}) {
        VideoEncSetting setting = smallVideo();
        setting.codecname = codec;
        setting.pixfmt = AV_PIX_FMT_VIDEOTOOLBOX;
        // At 30 frames a second this asks for a key frame every 3 frames. The encoder should go no
        // lower than 30, which leaves frames 0 and 30 of the 60, while LibX2645Encoder goes down
        // to 6.
        setting.gopsec = 0.1F;
        platform::VideoEncoder::setAvailable(false);
        FFmpegVTBEncoder encoder;
        // With EXPECT instead of ASSERT, the test goes on after a failure and makes the device
        // available again, which is not tied to this one encoder. The same object is then opened
        // once more, so a failed open must not spoil the next.
        EXPECT_FALSE(encoder.open(AV_CODEC_ID_NONE, setting));
        platform::VideoEncoder::setAvailable(true);
        ASSERT_TRUE(encoder.open(AV_CODEC_ID_NONE, setting));

        const std::string path = temporaryFile("device.mp4");
        LavfiSource source("testsrc2=s=320x240:r=30:d=2,format=nv12", true);
        const auto toPixelBuffer = [](AVFramePtr frame) {
            auto buffer = platform::PixelBuffer::create(platform::PixelFormat::nv12Video,
                                                        frame->width, frame->height);
            // The second plane of nv12 has half the rows, 120 of 240, but each still takes 320
            // bytes, as U and V alternate. Source and target each pass their own row length, since
            // padding may differ.
            for (int plane = 0; plane < 2; ++plane)
                av_image_copy_plane(buffer->data(plane), int(buffer->bytesPerRow(plane)),
                                    frame->data[plane], frame->linesize[plane], frame->width,
                                    frame->height >> plane);
            AVFramePtr wrapped = newAVFrame();
            avframe_set_pixel_buffer(wrapped.get(), buffer);
            // The wrapping frame is new and has no time of its own.
            wrapped->pts = frame->pts;
            return wrapped;
        };
        ASSERT_EQ(encodeFile(encoder, source, path, toPixelBuffer), 0);
        const auto frames = MediaFile(path).decode(AVMEDIA_TYPE_VIDEO);
        ASSERT_EQ(frames.size(), 60U) << codec;
        int keyFrames = 0;
        for (const auto& frame : frames) keyFrames += frame->key_frame;
        EXPECT_EQ(keyFrames, 2) << codec;  // no closer than the frame rate
    }
}

TEST(FFmpegVTBEncoder, TakesFramesInMemoryAndMakesKeyFramesOnDemand) {
    for (const std::string format : {"yuv420p", "nv12"}) {
        VideoEncSetting setting = smallVideo();
        // 238 is no multiple of 16, so the picture ends inside a row of H.264 macroblocks.
        setting.height = 238;
        // With 10 s between regular key frames, only the first falls into this 1 s clip; the
        // others must come from the requests below.
        setting.gopsec = 10;
        setting.forceIdr = true;
        FFmpegVTBEncoder encoder;
        ASSERT_TRUE(encoder.open(AV_CODEC_ID_H264, setting));
        const std::string path = temporaryFile("in_memory.mp4");
        LavfiSource source("testsrc2=s=320x238:r=30:d=1,format=" + format, true);
        std::vector<AVFramePtr> sent;
        const auto ask = [&sent](AVFramePtr frame) {
            // This frame is not in sent yet, so the size is its index: key frames are asked for at
            // 0, 7, 14, 21 and 28.
            frame->pict_type = sent.size() % 7 == 0 ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
            // The clone shares the pixels by reference counting, so they can still be compared
            // after encoding.
            sent.emplace_back(av_frame_clone(frame.get()));
            return frame;
        };
        ASSERT_EQ(encodeFile(encoder, source, path, ask), 0);
        const auto frames = MediaFile(path).decode(AVMEDIA_TYPE_VIDEO);
        ASSERT_EQ(frames.size(), 30U);
        for (size_t i = 0; i < frames.size(); ++i) {
            EXPECT_EQ(frames[i]->key_frame, i % 7 == 0) << i;
            // Compares the brightness at row 100, column 100. Each side uses its own linesize, and
            // the margin of 30 leaves room for coding loss.
            EXPECT_NEAR(frames[i]->data[0][frames[i]->linesize[0] * 100 + 100],
                        sent[i]->data[0][sent[i]->linesize[0] * 100 + 100], 30)
                << i;
        }
    }
}

// The source differs from the setting in every respect: mono at 22050 Hz in pieces of 700 samples
// has to become stereo at 44100 Hz in frames of 1024.
TEST(AACEncoder, TakesAnySound) {
    AudioEncSetting setting;
    setting.samplerate = 44100;
    setting.channels = 2;
    AACEncoder encoder(true);
    EXPECT_EQ(encoder.getFrameSize(), 1024);
    ASSERT_TRUE(encoder.open(AV_CODEC_ID_AAC, setting));
    // The setting names no bit rate, so this is the default.
    EXPECT_EQ(encoder.getStreamParameters().codecpar->bit_rate, 128000);
    const std::string path = temporaryFile("sound.m4a");
    LavfiSource source("sine=f=440:r=22050:d=2:samples_per_frame=700,aformat=s16", false);
    ASSERT_EQ(encodeFile(encoder, source, path), 0);

    MediaFile file(path);
    const auto frames = file.decode(AVMEDIA_TYPE_AUDIO);
    int samples = 0;
    for (const auto& frame : frames) samples += frame->nb_samples;
    // The margin is two AAC frames, for what the codec adds at the start and the end.
    EXPECT_NEAR(samples, 2 * 44100, 2048);
}

// A whistle, or a bass alone: most of it is in one line of the spectrum.
TEST(AACEncoder, KeepsALoudToneClean) {
    AudioEncSetting setting;
    setting.samplerate = 44100;
    setting.channels = 2;
    for (const char* hertz : {"55", "1000", "3000"}) {
        AACEncoder encoder(true);
        ASSERT_TRUE(encoder.open(AV_CODEC_ID_AAC, setting));
        const std::string path = temporaryFile("tone.m4a");
        const std::string tone = std::string("0.88*sin(2*PI*t*") + hertz + ")";
        LavfiSource source("aevalsrc=" + tone + "|" + tone + ":s=44100:d=2", false);
        ASSERT_EQ(encodeFile(encoder, source, path), 0);
        std::vector<float> heard;
        for (const auto& frame : MediaFile(path).decode(AVMEDIA_TYPE_AUDIO)) {
            // Decoded AAC is planar float, so data[0] holds one channel with nb_samples values.
            const auto* samples = reinterpret_cast<const float*>(frame->data[0]);
            heard.insert(heard.end(), samples, samples + frame->nb_samples);
        }
        // Measures 15 windows of 0.1 s between 0.25 s and 1.75 s, clear of both ends of the sound.
        for (size_t from = 11025; from < 77175; from += 4410) {
            double sum = 0;
            for (size_t i = from; i < from + 4410; ++i) sum += double(heard.at(i)) * heard[i];
            // The mean square of a sine over whole half-cycles is half its squared peak, so the
            // root of twice the mean is the peak, 0.88. Even 55 Hz fits, with 5.5 cycles in a
            // window.
            EXPECT_NEAR(std::sqrt(2 * sum / 4410), 0.88, 0.02) << hertz << " Hz, sample " << from;
        }
    }
}

TEST(GIFEncoder, KeepsColoursAndTimes) {
    VideoEncSetting setting = smallVideo();
    setting.framerate = 10;
    GIFEncoder encoder;
    ASSERT_TRUE(encoder.open(AV_CODEC_ID_GIF, setting));
    const std::string path = temporaryFile("picture.gif");
    LavfiSource source("color=red:s=320x240:r=10:d=1,format=rgba", true);
    ASSERT_EQ(encodeFile(encoder, source, path), 0);

    MediaFile file(path);
    const auto frames = file.decode(AVMEDIA_TYPE_VIDEO);
    ASSERT_EQ(frames.size(), 10U);
    // GIF counts delays in hundredths of a second, and 0.1 s is exactly 10 of them, so the time
    // needs no margin.
    EXPECT_EQ(frames[9]->pts, 900000);
    ASSERT_EQ(frames[0]->format, AV_PIX_FMT_BGRA);
    const uint8_t* pixel = frames[0]->data[0];
    // In BGRA, byte 2 is red and byte 1 is green; swapped channels would fail here.
    EXPECT_GT(pixel[2], 250);
    EXPECT_LT(pixel[1], 10);
}
