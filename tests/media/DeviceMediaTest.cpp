#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <vector>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/decode/VTBDecoder.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "platform/AssetReader.h"
#include "tests/support/FileContent.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;
using platform::AssetReader;
using platform::DecompressionSession;
using platform::PixelBuffer;

namespace {

struct Frames : AVDecodedDataReceiver {
    void onDecodedDataRecvCB(AVFrame* frame) override {
        // The decoder may use its frame again after the callback, so a new reference is kept; the
        // samples themselves are shared, not copied.
        frames.emplace_back(av_frame_clone(frame));
    }
    std::vector<AVFramePtr> frames;
};

std::vector<AVFramePtr> decode(AVDemuxer& demuxer, AVStreamDecoder& decoder, bool audio) {
    Frames receiver;
    const AVPacketPtr packet = newAVPacket();
    for (; demuxer.read(packet.get(), audio); av_packet_unref(packet.get()))
        decoder.decodePushRecv(packet.get(), &receiver);
    // Brings out the frames the decoder still holds.
    decoder.decodeEOF(&receiver);
    // A member of a local isn't moved by a plain return, so the move is spelt out.
    return std::move(receiver.frames);
}

}  // namespace

TEST(DeviceMedia, PlaysAndSeeksItemsOfTheLibrary) {
    struct Case {
        const char* file;
        bool isProtected;
        AVCodecID codec;
        double seconds;
    };
    // The same m4a file is listed twice: open, it comes as its own AAC packets; protected, it
    // comes already decoded, as PCM.
    for (const Case& c : {Case{"cover.mp3", false, AV_CODEC_ID_MP3, 3},
                          Case{"audio_only.m4a", false, AV_CODEC_ID_AAC, 3},
                          Case{"audio_only.m4a", true, AV_CODEC_ID_PCM_S16LE, 3},
                          Case{"sound.flac", false, AV_CODEC_ID_FLAC, 14}}) {
        SCOPED_TRACE(c.file);
        const std::string address = "ipod-library://item/item?id=" + std::string(c.file);
        AssetReader::addLibraryItem(address, fixture(c.file), c.isProtected);
        const auto demuxer = AVDemuxer::createDemuxer(address);
        ASSERT_EQ(demuxer->prepare(kDemuxBoth), 0);
        EXPECT_NEAR(double(demuxer->duration()) / 1e6, c.seconds, 0.1);
        EXPECT_FALSE(demuxer->hasStream(false));
        const AVStreamParameters stream = demuxer->getAVStreamParameters(true);
        EXPECT_EQ(stream.codecpar->codec_id, c.codec);

        FFmpegAVStreamDecoder decoder;
        ASSERT_TRUE(decoder.open(stream));
        int64_t samples = 0;
        for (const auto& frame : decode(*demuxer, decoder, true)) samples += frame->nb_samples;
        // All the files are taken to have 44100 samples a second, so the 0.1 s allowed are 4410
        // samples.
        EXPECT_NEAR(double(samples) / 44100, c.seconds, 0.1);

        decoder.flush();
        // One second before the end: 2000000 for the files of 3 s, 13000000 for the one of 14 s.
        const int64_t target = int64_t(c.seconds * 1e6) - 1000000;
        ASSERT_EQ(demuxer->seekToUs(target), 0);
        const auto rest = decode(*demuxer, decoder, true);
        ASSERT_FALSE(rest.empty());
        EXPECT_LE(rest.front()->pts, target);
        // A seek may land early but not late. For a target of 13000000 the first frame may lie
        // anywhere from 10900000 on.
        EXPECT_GE(rest.front()->pts, target - 2100000);
        EXPECT_TRUE(std::is_sorted(rest.begin(), rest.end(),
                                   [](const auto& a, const auto& b) { return a->pts < b->pts; }));
        // The last frame's time is where it starts, so it falls a little short of the full length.
        EXPECT_NEAR(double(rest.back()->pts) / 1e6, c.seconds, 0.15);
    }
    EXPECT_LT(AVDemuxer::createDemuxer("ipod-library://item/none")->prepare(kDemuxBoth), 0);
}

TEST(DeviceMedia, SaysWhereAnItemOfTheLibraryBreaksOff) {
    // Half a file can be opened just because its header stands ahead of the samples.
    const std::string content = contentOf(fixture("header_first.mp4"));
    const std::string half =
        writeFile(temporaryFile("half.mp4"), content.substr(0, content.size() / 2));
    AssetReader::addLibraryItem("ipod-library://item/half", half);
    const auto demuxer = AVDemuxer::createDemuxer("ipod-library://item/half");
    ASSERT_EQ(demuxer->prepare(kDemuxAudio), 0);
    int64_t end = 0;
    for (const AVPacketPtr packet = newAVPacket(); demuxer->read(packet.get(), true);
         av_packet_unref(packet.get()))
        end = packet->pts + packet->duration;
    // If nothing had been read, the end would be 0 and the comparison below would mean little.
    EXPECT_GT(end, 0);
    EXPECT_NEAR(double(demuxer->findBreak()), double(end), 50000);
}

namespace {

// Answers each packet with its own picture at once, as hardware does.
class InstantSession : public DecompressionSession {
public:
    using Pictures = std::map<int64_t, std::shared_ptr<PixelBuffer>>;

    // The map is held by reference, so it has to outlive the session.
    InstantSession(const Pictures& pictures, Output output)
        : pictures_(pictures), output_(std::move(output)) {}
    int decode(const AVPacket& packet) override {
        // Packets come in decoding order, so the pictures leave here out of showing order, and
        // sorting them is left to VTBDecoder. A time that isn't in the map throws.
        output_({pictures_.at(packet.pts), packet.pts, packet.duration});
        return 0;
    }

private:
    const Pictures& pictures_;
    const Output output_;
};

}  // namespace

TEST(DeviceMedia, HardwarePicturesComeInTheOrderOfShowing) {
    const std::string path = fixture("hlg.mp4");
    const auto demuxer = AVDemuxer::createDemuxer(path);
    ASSERT_EQ(demuxer->prepare(kDemuxVideo), 0);
    const AVStreamParameters stream = demuxer->getAVStreamParameters(false);
    // No session is installed yet, so opening has to fail.
    EXPECT_FALSE(VTBDecoder(true).open(stream)) << "this device has no decoder";

    FFmpegAVStreamDecoder software;
    ASSERT_TRUE(software.open(stream));
    // The software decoder supplies the real times, which become the keys of the prepared
    // pictures.
    const auto expected = decode(*demuxer, software, false);
    ASSERT_EQ(expected.size(), 100U);
    EXPECT_EQ(expected[0]->color_trc, AVCOL_TRC_ARIB_STD_B67);
    InstantSession::Pictures pictures;
    for (const auto& frame : expected) {
        auto buffer = PixelBuffer::create(platform::PixelFormat::nv12Full, 320, 240);
        // The first brightness byte carries the frame's number: 1000000 / 40000 = 25. The highest,
        // 99, fits into a byte.
        buffer->data(0)[0] = uint8_t(frame->pts / 40000);
        pictures[frame->pts] = buffer;
    }
    DecompressionSession::install([&pictures](const AVCodecParameters&, auto output) {
        return std::make_unique<InstantSession>(pictures, std::move(output));
    });

    for (const bool keepPixelBuffers : {true, false}) {
        VTBDecoder decoder(keepPixelBuffers);
        ASSERT_TRUE(decoder.open(stream));
        EXPECT_FALSE(decoder.isSoftware());
        for (const int64_t start : {0, 1000000}) {
            // The round before has ended the decoder, and without this it would take no new
            // packets.
            decoder.flush();
            ASSERT_EQ(demuxer->seekToUs(start), 0);
            // From 0 at least 96 frames are expected; from one second, 25 fewer, so 71.
            const auto frames = decode(*demuxer, decoder, false);
            // The delay is learnt from the first pictures, which may cost a few of them.
            EXPECT_GE(frames.size(), size_t(100 - start / 40000 - 4));
            // Below zero, so that a first frame at time 0 passes.
            int64_t last = -1;
            for (const auto& frame : frames) {
                EXPECT_GT(frame->pts, last);
                last = frame->pts;
                const auto buffer = avframe_get_pixel_buffer(frame.get());
                EXPECT_EQ(buffer != nullptr, keepPixelBuffers);
                // Finds the number again, in the kept buffer or in the frame's own data, so each
                // time is shown to have its own picture.
                EXPECT_EQ((buffer ? buffer->data(0) : frame->data[0])[0], frame->pts / 40000);
            }
        }
    }
    // The factory is global and refers to the local map, so it must go before the map does.
    DecompressionSession::install({});
}
