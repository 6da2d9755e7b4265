/*
 * Writes short MJPEG streams through a muxer and judges the result by reading the file back, or by
 * the status codes where no complete file can come about. A muxer is prepared with the stream's
 * parameters, started, given packets and closed, in that order. Packets carry their times in
 * microseconds, while the reading side turns the container's own units into seconds, so 40000 is
 * compared with 0.04.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "kestrom/media/encode/AVStreamMuxer.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

AVStreamParameters rawVideo() {
    AVStreamParameters parameters;
    parameters.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_MJPEG);
    parameters.codecpar->width = 64;
    parameters.codecpar->height = 48;
    parameters.codecpar->format = AV_PIX_FMT_YUVJ420P;
    parameters.codecpar->color_primaries = AVCOL_PRI_BT709;
    parameters.codecpar->color_trc = AVCOL_TRC_BT709;
    parameters.codecpar->color_space = AVCOL_SPC_BT709;
    parameters.frameRate = {25, 1};
    return parameters;
}

// Times are in microseconds; the duration of 40000 is one picture at 25 a second. The payload is
// zeros, since the tests compare times and header data, not pictures.
AVPacketPtr packet(int64_t pts, int64_t dts, int size = 100) {
    AVPacketPtr result = newAVPacket();
    av_new_packet(result.get(), size);
    memset(result->data, 0, size_t(size));
    result->pts = pts;
    result->dts = dts;
    result->duration = 40000;
    result->flags = AV_PKT_FLAG_KEY;
    return result;
}

std::vector<std::pair<double, double>> timesOf(const std::string& path) {
    std::vector<std::pair<double, double>> times;  // pts and dts in seconds
    AVFormatContext* format = nullptr;
    // A file that can't be opened gives an empty list, which the caller's check of the size turns
    // into a failure.
    if (avformat_open_input(&format, path.c_str(), nullptr, nullptr) < 0) return times;
    const AVPacketPtr read = newAVPacket();
    while (av_read_frame(format, read.get()) >= 0) {
        const double unit = av_q2d(format->streams[0]->time_base);
        times.emplace_back(double(read->pts) * unit, double(read->dts) * unit);
        av_packet_unref(read.get());
    }
    avformat_close_input(&format);
    return times;
}

}  // namespace

TEST(AVStreamMuxer, WritesRotationRateAndColours) {
    const std::string path = temporaryFile("turned.mov");
    AVStreamParameters parameters = rawVideo();
    parameters.rotation = kOrientation90;
    AVStreamMuxer muxer(path);
    ASSERT_TRUE(muxer.prepare(parameters));
    ASSERT_TRUE(muxer.start());
    for (int i = 0; i < 5; ++i) muxer.write(packet(i * 40000, i * 40000).get(), 0);
    // The highest pts is the start of the fifth packet, 4 * 40000, not its end at 200000.
    EXPECT_EQ(muxer.getMaxPts(), 160000);
    EXPECT_EQ(muxer.close(), 0);
    EXPECT_EQ(muxer.close(), 0);

    const MediaFile file(path);
    const AVStream* stream = file.stream(AVMEDIA_TYPE_VIDEO);
    ASSERT_TRUE(stream);
    EXPECT_STREQ(av_dict_get(stream->metadata, "rotate", nullptr, 0)->value, "90");
    EXPECT_EQ(av_q2d(stream->avg_frame_rate), 25);
    EXPECT_EQ(stream->codecpar->color_primaries, AVCOL_PRI_BT709);
}

TEST(AVStreamMuxer, RepairsDecodingTimes) {
    const std::string path = temporaryFile("times.mp4");
    AVStreamMuxer muxer(path);
    ASSERT_TRUE(muxer.prepare(rawVideo()));
    ASSERT_TRUE(muxer.start());
    muxer.write(packet(0, 0).get(), 0);
    muxer.write(packet(40000, 40000).get(), 0);
    muxer.write(packet(80000, 40000).get(), 0);    // twice the same
    muxer.write(packet(100000, 120000).get(), 0);  // shown before it is decoded
    ASSERT_EQ(muxer.close(), 0);

    const auto times = timesOf(path);
    ASSERT_EQ(times.size(), 4U);
    // The repeated dts has to move up, but by no more than a millisecond, and its pts stays at
    // 0.08 s.
    EXPECT_GT(times[2].second, times[1].second);
    EXPECT_NEAR(times[2].second, 0.04, 0.001);
    EXPECT_NEAR(times[2].first, 0.08, 0.001);
    EXPECT_NEAR(times[3].first, 0.1, 0.001);
    // A dts of 0.12 s can't go with a pts of 0.1 s, so the dts is lowered to the pts.
    EXPECT_NEAR(times[3].second, 0.1, 0.001);
}

TEST(AVStreamMuxer, SaysWhyThereIsNoFile) {
    AVStreamMuxer unknown(temporaryFile("file.nothing"));
    EXPECT_FALSE(unknown.prepare(rawVideo()));
    AVStreamMuxer nowhere("/nowhere/file.mp4");
    ASSERT_TRUE(nowhere.prepare(rawVideo()));
    EXPECT_FALSE(nowhere.start());
    EXPECT_FALSE(nowhere.prepared());
}

TEST(AVStreamMuxer, KeepsTheErrorOfAFullDisk) {
    // Writing past the size limit raises SIGXFSZ, which would end the process; ignored, it lets
    // the write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    // Ten packets of 50000 bytes go well beyond 200000. The hard limit stays as it is, because an
    // ordinary process couldn't raise it again.
    const rlimit small{200000, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    AVStreamMuxer muxer(temporaryFile("full.mp4"));
    bool started = muxer.prepare(rawVideo()) && muxer.start();
    int status = 0;
    for (int i = 0; i < 10 && started; ++i)
        status = muxer.write(packet(i * 40000, i * 40000, 50000).get(), 0);
    const int end = muxer.close();
    // Restored before the assertions, as a failing ASSERT_TRUE returns at once and would leave the
    // limit to later tests.
    setrlimit(RLIMIT_FSIZE, &old);
    ASSERT_TRUE(started);
    EXPECT_LT(status, 0);
    EXPECT_EQ(end, status);
}
