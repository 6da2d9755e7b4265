/*
 * Feeds hand-made packets to two MuxerStream queues and checks what a MuxerDevice writes from them
 * and which events its ExportOutcome reports. The fixture creates the queues up front, so a test
 * may fill them or leave one out before start() hands them to the device. Each start() makes a new
 * outcome and device, while the event log lasts for the whole test. Results are then read from
 * that log, from the device's last timestamp and from the file on disk.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "kestrom/playback/MuxerDevice.h"
#include "tests/support/EventLog.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

constexpr PlayPeriod kPeriod{3, 0};

AVStreamParameters pictures() {
    AVStreamParameters parameters;
    parameters.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_MJPEG);
    parameters.codecpar->width = 64;
    parameters.codecpar->height = 48;
    return parameters;
}

AVStreamParameters sound() {
    AVStreamParameters parameters;
    parameters.setCodecTypeAndId(AVMEDIA_TYPE_AUDIO, AV_CODEC_ID_MP3);
    parameters.setCodecAudioProperties(44100, 2, AV_CH_LAYOUT_STEREO);
    return parameters;
}

// The payload is zeroed bytes and no real picture or sound, which is enough because the tests
// count packets and don't decode them.
void push(MuxerStream& stream, int64_t pts, int size = 50) {
    const AVPacketPtr packet = newAVPacket();
    av_new_packet(packet.get(), size);
    memset(packet->data, 0, size_t(size));
    packet->pts = pts;
    packet->flags = AV_PKT_FLAG_KEY;
    stream.pushPacket(packet.get(), kPeriod);
}

class MuxerDeviceTest : public testing::Test {
protected:
    // May be called again within a test: outcome and device are replaced, but errors of earlier
    // starts stay in the log and add to its counts.
    void start(const std::string& path) {
        setting->path = path;
        outcome = std::make_shared<ExportOutcome>(events);
        device = std::make_unique<MuxerDevice>(outcome, audio, video, setting);
        device->startMuxing(kPeriod);
    }

    std::string path = temporaryFile("muxed.mp4");
    std::shared_ptr<EventLog> events = std::make_shared<EventLog>();
    std::shared_ptr<MuxerStream> audio = std::make_shared<MuxerStream>();
    std::shared_ptr<MuxerStream> video = std::make_shared<MuxerStream>();
    std::shared_ptr<ExportSetting> setting = std::make_shared<ExportSetting>();
    std::shared_ptr<ExportOutcome> outcome;
    std::unique_ptr<MuxerDevice> device;
};

}  // namespace

TEST_F(MuxerDeviceTest, InterleavesBothStreamsByTime) {
    start(path);
    video->setStreamPar(pictures());
    audio->setStreamPar(sound());
    for (int64_t pts : {0, 100000, 200000, 300000}) push(*video, pts);
    for (int64_t pts : {0, 50000, 200000}) push(*audio, pts);
    audio->signalEOF(kPeriod);
    video->signalEOF(kPeriod);
    EXPECT_TRUE(events->waitFor("notify", "AVMuxerEnd"));
    // The newest timestamp of both streams: video ends at 300000, audio already at 200000.
    EXPECT_EQ(device->getMuxingPts(), 300000);
    EXPECT_TRUE(events->values("error").empty());

    const MediaFile file(path);
    ASSERT_EQ(file.streamCount(), 2);
    EXPECT_EQ(file.stream(AVMEDIA_TYPE_VIDEO)->index, 0);
    EXPECT_EQ(file.stream(AVMEDIA_TYPE_VIDEO)->nb_frames, 4);
    EXPECT_EQ(file.stream(AVMEDIA_TYPE_AUDIO)->nb_frames, 3);
}

// A broken export says so once, and never that it is complete.
TEST_F(MuxerDeviceTest, ReportsOnlyTheFirstFailure) {
    start("/nowhere/file.mp4");
    push(*video, 0);
    push(*audio, 0);
    EXPECT_TRUE(events->waitFor("error", "AVMuxerStartError"));
    device->waitThreadExit();

    // This time the ending of the file name is what matches no container format.
    start(path + ".unknown");
    push(*video, 0);
    push(*audio, 0);
    EXPECT_TRUE(events->waitFor("error", "AVMuxerStartError", 2));
    device->waitThreadExit();

    start(path);
    outcome->fail(EngineError("Audio Encoder Open Failed"));
    outcome->fail(EngineError("swVencodeError"));
    device->waitThreadExit();
    // One error for each of the three starts; the second fail() on the last outcome adds none.
    EXPECT_EQ(events->values("error").size(), 3U);
    EXPECT_TRUE(events->values("notify").empty());
}

// One encoder may wait for the other to get further than a full queue allows.
TEST_F(MuxerDeviceTest, LetsOneStreamRunAheadWhileTheOtherIsMissing) {
    std::filesystem::remove(path);
    for (int i = 0; i < 50; ++i) push(*video, i * 16667);
    // With no device to empty it, the queue is full after 50 packets.
    EXPECT_FALSE(video->waitUtilCanPush());
    start(path);
    push(*video, 50 * 16667);
    // The 30 seconds are for the whole loop, not for each packet. Once they are over, packets are
    // pushed without waiting for room, and the last answer is the one that gets checked.
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    bool room = false;
    for (int i = 51; i < 200; ++i) {
        while (!(room = video->waitUtilCanPush()) && std::chrono::steady_clock::now() < deadline) {
        }
        push(*video, i * 16667);
    }
    EXPECT_TRUE(room);
    outcome->abort();
    device->waitThreadExit();
    EXPECT_TRUE(events->values("notify").empty());
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(MuxerDeviceTest, TakesAnExportWithoutPacketsForAFailure) {
    std::filesystem::remove(path);
    // The device gets no audio stream, and the video stream ends before its first packet.
    audio = nullptr;
    start(path);
    video->signalEOF(kPeriod);
    EXPECT_TRUE(events->waitFor("error", "AVMuxerStartError"));
    EXPECT_FALSE(std::filesystem::exists(path));
}
