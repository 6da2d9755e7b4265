/*
 * Follows compressed pictures through the decoder, the pump around it and the fallback for a
 * decoder that hangs. Film supplies the packets of one film of 100 frames, 40 ms apart, and
 * Counter counts what comes out and can ask the decoder to stop. The film has pictures that are
 * stored out of order, so the decoder holds some back until later packets or the end arrive. Much
 * of what is checked here is what becomes of those held frames.
 */
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "kestrom/media/decode/AVStreamDecoderRender.h"
#include "kestrom/media/decode/FFMediaCodecDecWorkAround.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "tests/support/Fixtures.h"

using namespace duzevuzuve;

namespace {

struct Counter : AVDecodedDataReceiver {
    void onDecodedDataRecvCB(AVFrame*) override { frames++; }
    // The default limit is far above the film's 100 frames, so a Counter left alone doesn't stop
    // the decoder.
    bool onDecoderCallerExit() override { return frames >= limit; }
    int frames = 0;
    int limit = 1000;
};

class Film {
public:
    Film() {
        demuxer->prepare(kDemuxVideo);
        stream = demuxer->getAVStreamParameters(false);
    }
    AVPacketPtr next() {
        AVPacketPtr packet = newAVPacket();
        // Null stands for the end of the film.
        return demuxer->read(packet.get(), false) ? std::move(packet) : nullptr;
    }
    std::shared_ptr<AVDemuxer> demuxer = AVDemuxer::createDemuxer(fixture("bframes.mp4"));
    AVStreamParameters stream;
};

}  // namespace

TEST(AVStreamDecoder, StopsWhenItsCallerHasEnough) {
    Film film;
    FFmpegAVStreamDecoder decoder;
    // More threads would make the decoder hold back more frames and change when they come out.
    av_dict_set(&film.stream.options, "threads", "1", 0);
    ASSERT_TRUE(decoder.open(film.stream));
    Counter counter;
    counter.limit = 5;
    int result = 0;
    while (result >= 0) result = decoder.decodePushRecv(film.next().get(), &counter);
    EXPECT_EQ(result, AVERROR_EXIT);
    EXPECT_EQ(counter.frames, 5);
    // The decoder still holds frames. The caller is asked after a frame is handed over, so one
    // more arrives, the sixth, before the stop.
    EXPECT_EQ(decoder.decodeEOF(&counter), AVERROR_EXIT);
    EXPECT_EQ(counter.frames, 6);

    AVStreamParameters unknown;
    unknown.setCodecTypeAndId(AVMEDIA_TYPE_VIDEO, AV_CODEC_ID_MPEG4SYSTEMS);
    EXPECT_FALSE(FFmpegAVStreamDecoder().open(unknown));
}

TEST(AVStreamDecoderRender, KeepsThePeriodsApart) {
    Film film;
    FFmpegAVStreamDecoder decoder;
    ASSERT_TRUE(decoder.open(film.stream));
    const auto packets = std::make_shared<AVStreamDecoderRender::Packets>(1000, 1000);
    const auto frames = std::make_shared<AVStreamDecoderRender::Frames>(1000, 1000);
    AVStreamDecoderRender pump(&decoder, packets, frames);
    for (const PlayPeriod period : {PlayPeriod{1, 0}, PlayPeriod{2, 0}}) {
        // Both periods begin at time 0, so a frame left over from the first would show up as an
        // extra or repeated time.
        film.demuxer->seekToUs(0);
        // The first period is given up half way, with frames still in the decoder.
        for (int i = 0; i < (period.serial == 1 ? 50 : 100); i++)
            packets->pushSafe(film.next(), period);
        // The 50 packets of the first period are decoded at once and no end is signalled, so held
        // frames stay inside. The second period is just queued, and the loop below decodes it.
        if (period.serial == 1)
            for (int i = 0; i < 50; i++) EXPECT_TRUE(pump.decode());
        else
            packets->signalEOF(period);
    }
    while (pump.decode()) {
    }
    PlayPeriod period;
    MediaRenderStatus status{};
    std::vector<int64_t> times;
    // Frames of the first period are in this queue's past too, yet just the 100 of the second may
    // come out, at 0, 40000 and so on up to 3960000.
    while (const AVFramePtr frame = frames->popSafe(period, status, false))
        times.push_back(frame->pts);
    EXPECT_EQ(period.serial, 2);
    EXPECT_EQ(status, MediaRenderStatus::kEndOfStream);
    ASSERT_EQ(times.size(), 100U);
    for (int i = 0; i < 100; i++) EXPECT_EQ(times[i], i * 40000);
}

namespace {

class StuckDecoder : public FFmpegAVStreamDecoder {
public:
    // Passes for a hardware decoder, so that isSoftware() can show the change later.
    StuckDecoder() { software_ = false; }

private:
    int sendInternal(const AVPacket* packet) override {
        // Takes two packets, then times out on the third and every later one.
        return ++sent_ < 3 ? 0 : AVERROR(ETIMEDOUT);
    }
    // EAGAIN just asks for more input, so the two packets vanish without an error or a frame.
    int recvInternal(AVFrame*) override { return AVERROR(EAGAIN); }
    int sent_ = 0;
};

}  // namespace

TEST(FFMediaCodecDecWorkAround, LosesNoFrameOfAStuckDecoder) {
    Film film;
    std::shared_ptr<AVStreamDecoder> decoder = std::make_shared<StuckDecoder>();
    ASSERT_TRUE(decoder->open(film.stream));
    FFMediaCodecDecWorkAround workAround;
    Counter counter;
    // The decoder pointer is handed over so it can be exchanged. All 100 frames have to come from
    // the replacement, which must therefore also get the packets the stuck decoder had swallowed.
    while (const AVPacketPtr packet = film.next())
        EXPECT_GE(workAround.decodePushRecv(decoder, packet.get(), &counter), 0);
    EXPECT_EQ(workAround.decodeEOF(decoder, &counter), AVERROR_EOF);
    EXPECT_TRUE(decoder->isSoftware());
    EXPECT_EQ(counter.frames, 100);
}
