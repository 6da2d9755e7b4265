/*
 * Feeds the recording muxer and its helpers made-up and recorded packets and compares the times
 * that come out. Pairs of system time and sound time go into a normalizer inside AVRecordStates,
 * and the picture adjuster and the muxer use these shared states to put pictures on the sound's
 * clock. The muxer wants its codec parameters first, then packets, then the end mark.
 */
#include <gtest/gtest.h>

#include "kestrom/jobs/record/AVRecordMuxer.h"
#include "tests/support/EventLog.h"
#include "tests/support/MediaFile.h"
#include "tests/support/RecordedPackets.h"
#include "tests/support/TemporaryFile.h"

namespace {

AVPacketData pictureAt(int64_t pts, int64_t dts) {
    AVPacketData packet;
    packet.pts = pts;
    packet.dts = dts;
    return packet;
}

std::string timesOf(const std::deque<AVPacketData>& packets) {
    std::string times;
    for (const AVPacketData& packet : packets)
        times += std::to_string(packet.pts) + '/' + std::to_string(packet.dts) + '+' +
                 std::to_string(packet.duration) + ' ';
    return times;
}

}  // namespace

TEST(AVRecordSetting, FillsInWhatWasLeftOpen) {
    // The bit rate is width x height x rate x 17/90, taken from the settled size: 1280 x 720 x 30
    // gives 5222400. A rate of 0 counts as 30 and a rate of 2 as 3. 562 goes up to 564, a multiple
    // of four, and 5000 x 2000 shrinks by 0.768 to a width of 3840.
    const struct {
        int width, height, rate, expectedWidth, expectedHeight;
        int64_t bitRate;
    } kCases[] = {{1280, 720, 0, 1280, 720, 5222400},
                  {1280, 720, 15, 1280, 720, 2611200},
                  {1000, 562, 2, 1000, 564, 319600},
                  {5000, 2000, 30, 3840, 1536, 33423360}};
    for (const auto& each : kCases) {
        AVRecordSetting setting;
        setting.vsetting.width = each.width;
        setting.vsetting.height = each.height;
        setting.vsetting.framerate = each.rate;
        setting.normalize();
        EXPECT_EQ(setting.vsetting.width, each.expectedWidth);
        EXPECT_EQ(setting.vsetting.height, each.expectedHeight);
        EXPECT_EQ(setting.vsetting.hwbitrate, each.bitRate);
        EXPECT_EQ(setting.asetting.samplerate, 44100);
        EXPECT_EQ(setting.asetting.bitrate, 128000);
    }
}

TEST(TimeStampNormalizer, TellsWhereAMomentLiesInTheFilm) {
    TimeStampNormalizer normalizer;
    int64_t norm = 0;
    EXPECT_FALSE(normalizer.getNormTime(5, norm));
    normalizer.pushSysNormTime(1000, 0);
    normalizer.pushSysNormTime(2000, 900);
    // Between two points the time is interpolated: 1500 lies halfway, so 900 / 2 = 450. Before the
    // first point it runs back at normal pace, so 500 gives -500.
    for (const auto& [sys, expected] : {std::pair{1000, 0}, {1500, 450}, {500, -500}}) {
        EXPECT_TRUE(normalizer.getNormTime(sys, norm));
        EXPECT_EQ(norm, expected);
    }
    EXPECT_FALSE(normalizer.getNormTime(2000, norm)) << "the sound hasn't come that far";
    // A hundred new points push out the first two; if those were still there, 1500 would give 450
    // again.
    for (int i = 3; i < 103; ++i) normalizer.pushSysNormTime(i * 1000, i * 1000);
    normalizer.getNormTime(1500, norm);
    EXPECT_EQ(norm, 1500) << "what came first is forgotten";
}

TEST(VideoPtsAdjuster, BringsPicturesIntoTheTimeOfTheSound) {
    const auto states = std::make_shared<AVRecordStates>(nullptr, true);
    VideoPtsAdjuster adjuster(states, true);
    std::deque<AVPacketData> out;
    for (const auto& [pts, dts] : {std::pair{1000, 1000}, {1300, 1100}, {1200, 1150}, {1900, 1900}})
        adjuster.add(pictureAt(pts, dts));
    adjuster.outputAdjustPkt(out, false);
    EXPECT_EQ(timesOf(out), "") << "they wait for the sound";
    states->normalizer.pushSysNormTime(1000, 0);
    states->normalizer.pushSysNormTime(1500, 500);
    adjuster.outputAdjustPkt(out, false);
    EXPECT_EQ(timesOf(out), "0/0+100 300/100+50 ") << "the latest one waits for its duration";
    // A duration is the distance to the next dts: 900 - 150 = 750. At the end nothing more is
    // awaited, so 1900 is carried on past the last sound point to 900, and the last picture, which
    // has no successor, repeats the 750.
    adjuster.outputAdjustPkt(out, true);
    EXPECT_EQ(timesOf(out), "0/0+100 300/100+50 200/150+750 900/900+750 ");
}

// A film ends with its sound, in whatever order its streams come in.
TEST(AVRecordMuxer, WritesStreamsThatComeOneAfterTheOther) {
    const RecordedPackets recording = recordedPackets("long_gop.mp4");  // 20 s
    const auto setting = std::make_shared<AVRecordSetting>();
    setting->file = temporaryFile("muxed.mov");
    setting->meta = temporaryFile("muxed.meta");
    for (const bool picturesFirst : {true, false}) {
        const auto log = std::make_shared<EventLog>();
        const auto states = std::make_shared<AVRecordStates>(log, true);
        for (int i = 0; i < 100; ++i) states->normalizer.pushSysNormTime(i * 210000, i * 210000);
        AVRecordMuxer muxer(setting, states);
        muxer.setAudioCodecPara(recording.audio);
        muxer.setVideoCodecPara(recording.video);
        // Only five seconds of pictures wait for the sound.
        for (const bool audio : {!picturesFirst, picturesFirst})
            for (const AVPacketData& packet : recording.packets)
                if (packet.audio == audio && packet.pts <= (audio ? 10'000'000 : 14'000'000))
                    muxer.writePkt(packet);
        muxer.writeEof();
        // The file is opened while the muxer still lives, so writeEof has to finish it by itself.
        // A packet after that must neither raise an error nor lengthen the film.
        muxer.writePkt(recording.packets.front());  // too late
        EXPECT_TRUE(log->values("error").empty());
        const MediaFile file(setting->file);
        EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_AUDIO), 10, 0.1);
        // The pictures ran on to 14 s, and what lies past the end of the sound has to be missing.
        EXPECT_NEAR(file.seconds(AVMEDIA_TYPE_VIDEO), 10, 0.2);
    }
}
