// A clip on a device that has a video decoder of its own.

#include <gtest/gtest.h>

#include <atomic>

#include "ClipPlayer.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "platform/DecompressionSession.h"
#include "tests/support/Fixtures.h"

using namespace duzevuzuve;
using platform::DecompressionSession;

namespace {

constexpr int64_t kFrameUs = 40000;
constexpr int kByDevice = 512;  // is added to the number of each picture that the device gives

class DeviceDecoding : public testing::Test {
protected:
    DeviceDecoding() {
        DecompressionSession::install([this](const AVCodecParameters&, auto output) {
            ++sessions;
            return std::make_unique<Session>(*this, std::move(output));
        });
    }
    ~DeviceDecoding() override { DecompressionSession::install({}); }

    std::atomic<int64_t> failsFrom = INT64_MAX;  // a timestamp
    std::atomic<int> millisecondsPerPacket = 0;
    std::atomic<int> sessions = 0;  // that were begun
    std::atomic<int> ended = 0;
    std::atomic<int64_t> decodedTo = 0;

private:
    // Draws the number that the timestamp stands for.
    class Session : public DecompressionSession {
    public:
        Session(DeviceDecoding& device, Output output)
            : device_(device), output_(std::move(output)) {}
        ~Session() override { ++device_.ended; }

        int decode(const AVPacket& packet) override {
            if (packet.pts >= device_.failsFrom) return -1;
            std::this_thread::sleep_for(std::chrono::milliseconds(device_.millisecondsPerPacket));
            constexpr int kWidth = 160, kHeight = 96;
            const AVFramePtr drawn =
                numbered_video::drawNumber(kByDevice + int(packet.pts / kFrameUs), kWidth, kHeight);
            const auto buffer =
                platform::PixelBuffer::create(platform::PixelFormat::nv12Video, kWidth, kHeight);
            av_image_copy_plane(buffer->data(0), int(buffer->bytesPerRow(0)), drawn->data[0],
                                drawn->linesize[0], kWidth, kHeight);
            device_.decodedTo = packet.pts;
            output_({buffer, packet.pts, packet.duration});
            return 0;
        }
        int reorderDepth() const override { return 2; }

    private:
        DeviceDecoding& device_;
        const Output output_;
    };
};

}  // namespace

TEST_F(DeviceDecoding, IsUsedUnlessTheClipAsksForSoftware) {
    for (const bool software : {false, true}) {
        ClipPlayer clip(fixture("bars.mp4"), software);
        for (const int start : {0, 333, 120}) {
            clip.seek(start * kFrameUs);
            for (int frame = start; frame < start + 60; ++frame)
                ASSERT_EQ(clip.numberAt(frame * kFrameUs), frame + (software ? 0 : kByDevice));
        }
    }
    EXPECT_EQ(sessions, 1);
}

// It is tried three times, each with the same key frame. Software goes on with that.
TEST_F(DeviceDecoding, GivesWayToSoftwareWhenItFails) {
    const auto demuxer = AVDemuxer::createDemuxer(fixture("bars.mp4"));
    std::vector<int64_t> keyTimes;
    ASSERT_EQ(demuxer->prepare(kDemuxVideo), 0);
    ASSERT_TRUE(demuxer->findKeyFrameTimes({0, 200 * kFrameUs}, keyTimes));
    failsFrom = keyTimes.at(2);
    const int keyFrame = int(failsFrom / kFrameUs);
    ClipPlayer clip(fixture("bars.mp4"));
    for (int frame = 0; frame < keyFrame - 2; ++frame)  // the last ones are still held back
        ASSERT_EQ(clip.numberAt(frame * kFrameUs), frame + kByDevice);
    for (int frame = keyFrame; frame < 300; ++frame)
        ASSERT_EQ(clip.numberAt(frame * kFrameUs), frame);
    EXPECT_EQ(sessions, 3);
    EXPECT_EQ(ended, 3);
}

TEST_F(DeviceDecoding, GivesWayToSoftwareWhenItStaysBehindInAPreview) {
    millisecondsPerPacket = 4;
    for (const bool exports : {false, true}) {
        decodedTo = ended = 0;
        ClipPlayer clip(fixture("bars.mp4"));
        if (exports) clip.states->setStatus(kStreamingCompiling);
        ASSERT_EQ(clip.numberAt(0), kByDevice);
        while (ended == 0 && decodedTo < 400 * kFrameUs) {
            clip.tick(decodedTo + 600000);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        clip.seek(0);
        EXPECT_EQ(clip.numberAt(0), exports ? kByDevice : 0);
    }
}
