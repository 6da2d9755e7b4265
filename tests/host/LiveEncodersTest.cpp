/*
 * Runs the recorder, the encoders and the hardware decoder on generated sound and pictures, and
 * judges them by what comes out. Recordings are decoded again and measured in seconds; encoded
 * video is collected by a delegate, written to a file and compared picture by picture. For the
 * decoder, an encoder's output goes straight into it, with a fake device session behind it.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "kestrom/host/Mp3Writer.h"
#include "kestrom/host/VideoDecoderHW_H264.h"
#include "kestrom/host/VideoEncoderFF.h"
#include "kestrom/host/VideoEncoderHW_Apple.h"
#include "tests/support/LavfiSource.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

extern "C" {
#include <libavutil/intreadwrite.h>
}

using namespace duzevuzuve;

namespace {

// Counts the decoded samples rather than rely on a duration stated in the file. Gives 0 if there
// is no audio stream.
double recordedSeconds(const std::string& path) {
    MediaFile file(path);
    const AVStream* stream = file.stream(AVMEDIA_TYPE_AUDIO);
    if (!stream) return 0;
    const int rate = stream->codecpar->sample_rate;
    double samples = 0;
    for (const auto& frame : file.decode(AVMEDIA_TYPE_AUDIO)) samples += frame->nb_samples;
    return samples / rate;
}

}  // namespace

TEST(Mp3Writer, FinishesEachRecordingAndDropsStaleFrames) {
    const auto writer = std::make_shared<Mp3Writer>();
    // Made before the other recorder on the same writer, which thereby makes this one stale.
    const Mp3Recorder stale(writer);
    const Mp3Recorder recorder(writer);
    const auto record = [&](const Mp3Recorder& from, int seconds) {
        LavfiSource source("sine=r=22050:d=" + std::to_string(seconds), false);
        while (const AVFramePtr frame = source.next()) from.recvFrame(frame.get());
    };
    writer->startRecord(temporaryFile("first.mp3"));
    record(recorder, 2);
    // Must be dropped: if these frames were taken, first.mp3 would last 4 s and not the 2 s
    // expected below.
    record(stale, 2);
    writer->stopRecord();
    writer->startRecord(temporaryFile("second.mp3"));
    record(recorder, 1);
    // The second recording is still running; starting another has to finish it, as its length is
    // checked below. This folder doesn't exist, and the error has to last through the frames that
    // follow.
    writer->startRecord("/nowhere/third.mp3");
    record(recorder, 1);
    EXPECT_FALSE(writer->finishRecord());
    EXPECT_EQ(writer->error(), AVERROR(ENOENT));
    const std::string full = temporaryFile("full_disk.mp3");
    // Opening /dev/full works but writing to it fails with ENOSPC. The link gives it a name ending
    // in .mp3.
    std::filesystem::create_symlink("/dev/full", full);
    for (const int seconds : {1, 20}) {  // it shows at the end, or on the way
        writer->startRecord(full);
        // The error of the recording before is cleared by a new start.
        EXPECT_EQ(writer->error(), 0);
        record(recorder, seconds);
        EXPECT_FALSE(writer->finishRecord());
        EXPECT_EQ(writer->error(), AVERROR(ENOSPC));
    }
    writer->startRecord(temporaryFile("silent.mp3"));
    // A recording without a frame doesn't count as finished, but it is no error either.
    EXPECT_FALSE(writer->finishRecord());
    EXPECT_EQ(writer->error(), 0);
    writer->startRecord(temporaryFile("last.mp3"));
    record(recorder, 1);
    EXPECT_TRUE(writer->finishRecord());

    EXPECT_NEAR(recordedSeconds(temporaryFile("first.mp3")), 2, 0.1);
    EXPECT_NEAR(recordedSeconds(temporaryFile("second.mp3")), 1, 0.1);
    const MediaFile file(temporaryFile("first.mp3"));
    // The source ran at 22050 Hz, so the writer has resampled it.
    EXPECT_EQ(file.stream(AVMEDIA_TYPE_AUDIO)->codecpar->sample_rate, 44100);
}

// Each kind delivers bare H.264 that decodes to the pictures it was given.
TEST(VideoDataEncoder, DeliversThePicturesItWasGiven) {
    struct Collector : VideoEncoderDelegate {
        void EncodeOutputData(const uint8_t* data, size_t size, bool isKeyFrame) override {
            // An Annex B start code has 3 or 4 bytes, and both forms begin with two zeros. The OR
            // is 0 only if both bytes are.
            EXPECT_EQ(data[0] | data[1], 0);
            bytes.insert(bytes.end(), data, data + size);
            keyFrames += isKeyFrame;
        }
        std::vector<uint8_t> bytes;
        int keyFrames = 0;
    };
    VideoEncoderParameter param;
    param.Width = 320;
    param.Height = 240;
    param.FrameRate = 25;
    // Parameters left at their defaults are refused.
    EXPECT_FALSE(VideoEncoderSW_FF::create({}));
    std::vector<std::unique_ptr<VideoDataEncoder>> encoders;
    encoders.push_back(VideoEncoderHW_Apple::create(param));
    encoders.push_back(VideoEncoderHW_FF::create(param));
    encoders.push_back(VideoEncoderSW_FF::create(param));
    for (const auto& encoder : encoders) {
        ASSERT_TRUE(encoder);
        const auto collector = std::make_shared<Collector>();
        encoder->delegate = collector;
        for (int i = 0; i < 20; ++i) {
            auto picture =
                platform::PixelBuffer::create(platform::PixelFormat::nv12Video, 320, 240);
            // One grey per picture, from 40 up to 230 in steps of 10. The tolerance of 6 below is
            // less than a step, so a lost or exchanged picture is noticed.
            memset(picture->data(0), 40 + 10 * i, picture->bytesPerRow(0) * 240);
            // 128 is neutral chroma. The interleaved plane has half the rows, 120.
            memset(picture->data(1), 128, picture->bytesPerRow(1) * 120);
            EXPECT_TRUE(encoder->encodeData(picture, false));
        }
        EXPECT_TRUE(encoder->adjustBitRate(500000));
        // Has to come before the bytes are read, as an encoder may hold pictures back until it is
        // stopped.
        EXPECT_TRUE(encoder->stopEncoder());
        EXPECT_GT(collector->keyFrames, 0);

        const std::string path = temporaryFile("pictures.h264");
        // The stream is a temporary, closed at the end of the statement, so the file is complete
        // when it is opened for decoding.
        std::ofstream(path, std::ios::binary)
            .write(reinterpret_cast<const char*>(collector->bytes.data()),
                   std::streamsize(collector->bytes.size()));
        const auto frames = MediaFile(path).decode(AVMEDIA_TYPE_VIDEO);
        ASSERT_EQ(frames.size(), 20U);
        for (int i = 0; i < 20; ++i) EXPECT_NEAR(frames[i]->data[0][0], 40 + 10 * i, 6);
    }
}

// The way back: the device's decoder gets what it needs from bare NAL units.
TEST(VideoDecoderHW_H264, HandsNalUnitsToTheDevice) {
    // Takes the place of the device's decoder and answers each packet at once with a blank
    // picture.
    struct Session : platform::DecompressionSession {
        explicit Session(Output output) : output(std::move(output)) {}
        int decode(const AVPacket& packet) override {
            // The start code has to be replaced by a big-endian length of 4 bytes that covers the
            // rest: a packet of 104 bytes begins with 100.
            EXPECT_EQ(AV_RB32(packet.data), uint32_t(packet.size - 4));
            output({platform::PixelBuffer::create(platform::PixelFormat::nv12Video, 16, 16), 0, 0});
            return 0;
        }
        Output output;
    };
    platform::DecompressionSession::install([](const AVCodecParameters& stream, auto output) {
        EXPECT_EQ(stream.extradata[0], 1);  // an avcC record
        return std::make_unique<Session>(std::move(output));
    });
    // Delegate of both sides: passes the encoder's bytes on to the decoder and counts the pictures
    // that return.
    struct Player : VideoEncoderDelegate, VideoDecoderDelegate {
        void EncodeOutputData(const uint8_t* data, size_t size, bool) override {
            decoder.decodeData(data, size);
        }
        void DecodeOutputData(const std::shared_ptr<platform::PixelBuffer>& picture) override {
            pictures += picture != nullptr;
        }
        VideoDecoderHW_H264 decoder;
        int pictures = 0;
    };
    const auto player = std::make_shared<Player>();
    player->decoder.delegate = player;
    VideoEncoderParameter param;
    param.Width = param.Height = 64;
    const auto encoder = VideoEncoderHW_Apple::create(param);
    encoder->delegate = player;
    const auto picture = platform::PixelBuffer::create(platform::PixelFormat::nv12Video, 64, 64);
    EXPECT_TRUE(encoder->encodeData(picture, false));
    EXPECT_TRUE(encoder->stopEncoder());
    // What arrives before createDecoder is dropped without a picture.
    EXPECT_EQ(player->pictures, 0) << "not created yet";

    player->decoder.createDecoder();
    // The first encoder is stopped, so a new one gives the decoder a stream from its beginning.
    const auto second = VideoEncoderHW_Apple::create(param);
    second->delegate = player;
    for (int i = 0; i < 5; ++i) second->encodeData(picture, false);
    second->stopEncoder();
    EXPECT_GE(player->pictures, 5);
    // The factory is shared by the process; an empty one takes its place, as it refers to this
    // test's session type.
    platform::DecompressionSession::install({});
}
