/*
 * Runs the same tests on two packet readers that must behave alike. A test gives the reader its
 * trim, speed and loop settings, seeks a stream with a PlayPeriod and reads packets. The
 * AVPacketPtsInfo passed along then turns a packet's raw time, which is that of the source file,
 * and its count of wraps into a time in the clip. Both are in microseconds. A seek is placed by
 * the settings given before it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <random>
#include <thread>
#include <vector>

#include "kestrom/media/clip/AVDependPacketReader.h"
#include "kestrom/media/clip/AVIndependPacketReader.h"
#include "tests/support/Fixtures.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

// A seek with a serial that was already used, or an older one, changes nothing, so tests that seek
// again raise it.
PlayPeriod periodAt(int serial, int64_t start) {
    return {serial, start};
}

// Reads the picture's packets from a seek on, up to the end or so many.
std::vector<AVPacketWithMetadata> readFrom(AVPacketReader& reader, AVPacketPtsInfo& info,
                                           const PlayPeriod& period, size_t most) {
    reader.seekStream(AVMEDIA_TYPE_VIDEO, period, period);
    std::vector<AVPacketWithMetadata> packets;
    AVPacketWithMetadata packet;
    // The count is tested first, since a packet read beyond it would be lost. For a looping clip
    // it is all that stops the reading.
    while (packets.size() < most && reader.readPacket(AVMEDIA_TYPE_VIDEO, packet, info)) {
        packets.push_back(std::move(packet));
    }
    return packets;
}

template <class Reader>
class PacketReader : public testing::Test {};
using Readers = testing::Types<AVIndependPacketReader, AVDependPacketReader>;
TYPED_TEST_SUITE(PacketReader, Readers);

TYPED_TEST(PacketReader, ClipTimesOfATrimmedDoubledLoopingClip) {
    TypeParam reader(fixture("bars.mp4"), kDemuxBoth, {});
    SourceSettingAttribute settings;
    // Eight seconds at double speed make a clip of four. getRawPts counts from the in point: 1.5 s
    // of clip is 3 s of source, not 13 s.
    settings.setTrimPoint(10000000, 18000000);
    settings.tone.setSpeed(2);
    settings.loop = true;
    reader.setSettingAttr(settings);
    EXPECT_EQ(reader.getRealDuration(), 4000000);
    EXPECT_EQ(reader.getRawPts(1500000), 3000000);
    EXPECT_EQ(reader.getRealPts(3000000), 1500000);

    AVPacketPtsInfo info;
    std::mt19937 random(3);
    for (int round = 1; round <= 20; ++round) {
        const int64_t target = random() % 30000000;
        // A pass has about 200 pictures, so 700 packets reach at least the third pass, where wraps
        // is 2.
        const auto packets = readFrom(reader, info, periodAt(round, target), 700);
        ASSERT_EQ(packets.size(), 700U);
        const int64_t passesBefore = target / 4000000;
        for (const AVPacketWithMetadata& p : packets) {
            // Take a target of 9500000: two passes lie before it and 1500000 remain, which is raw
            // 13000000. The packet there gives 3000000 / 2 + 2 * 4000000, again 9500000. Packets
            // before the in point count as the start of the pass.
            const int64_t inPass = std::max<int64_t>((p.packet->pts - 10000000) / 2, 0);
            ASSERT_EQ(info.getStreamPtsFromRawPts(p.wraps, p.packet->pts),
                      inPass + (passesBefore + p.wraps) * 4000000);
            ASSERT_LT(p.packet->dts, 18000000);
        }
        // Decoding can begin there: a key frame, at or before the target.
        EXPECT_TRUE(packets[0].packet->flags & AV_PKT_FLAG_KEY);
        EXPECT_LE(packets[0].packet->pts, info.getAvailStartRawPts(0));
        EXPECT_EQ(info.getAvailStartRawPts(0), 10000000 + target % 4000000 * 2);
        EXPECT_GE(packets.back().wraps, 2);
    }
}

// Clips of one file share what it tells, until another file takes its place.
TYPED_TEST(PacketReader, LooksIntoAFileThatHasChanged) {
    const std::string path = temporaryFile("changing.mp4");
    const auto play = [&](const char* film) {
        std::filesystem::copy(fixture(film), path + ".new");
        std::filesystem::rename(path + ".new", path);
        return TypeParam(path, kDemuxBoth, {}).getSourceRawAttribute();
    };
    const TypeParam first(fixture("bars.mp4"), kDemuxBoth, {});
    const int64_t duration = play("bars.mp4").duration;
    EXPECT_EQ(duration, first.getSourceRawAttribute().duration);
    // kept lives until the test ends, so a reader of the old file still exists while the path is
    // replaced and then removed.
    const TypeParam kept(path, kDemuxBoth, {});
    EXPECT_NE(play("red.mp4").duration, duration);
    std::filesystem::remove(path);
    EXPECT_FALSE(TypeParam(path, kDemuxBoth, {}).getSourceRawAttribute().hasVideo);
}

TYPED_TEST(PacketReader, EndsWhereTheClipEnds) {
    TypeParam reader(fixture("bars.mp4"), kDemuxBoth, {});
    SourceSettingAttribute settings = reader.getSettingAttr();
    const AVTimeRange whole = settings.trimRange;
    EXPECT_EQ(whole.getStartUs(), 0);
    EXPECT_NEAR(whole.getDuration(), 20000000, 50000);
    settings.setTrimPoint(-5, 0);  // an out point of 0 is the end
    reader.setSettingAttr(settings);
    EXPECT_EQ(reader.getSettingAttr().trimRange, whole);

    AVPacketPtsInfo info;
    EXPECT_EQ(readFrom(reader, info, periodAt(0, 0), 1000).size(), 500U);
    settings.setTrimPoint(0, 2000000);
    reader.setSettingAttr(settings);
    const size_t trimmed = readFrom(reader, info, periodAt(1, 0), 1000).size();
    EXPECT_GE(trimmed, 50U);  // with those that later pictures refer to
    EXPECT_LE(trimmed, 52U);

    // Looping that ends in a later pass ends the stream there and then.
    settings.loop = true;
    reader.setSettingAttr(settings);
    // A pass has at most 52 packets, so the 120th lies in the third pass or later.
    EXPECT_EQ(readFrom(reader, info, periodAt(2, 0), 120).size(), 120U);
    settings.loop = false;
    reader.setSettingAttr(settings);
    AVPacketWithMetadata packet;
    EXPECT_FALSE(reader.readPacket(AVMEDIA_TYPE_VIDEO, packet, info));

    // Stale and repeated seeks change nothing.
    for (const auto& [parent, source] : {std::pair{1, 9}, {3, 2}}) {
        reader.seekStream(AVMEDIA_TYPE_VIDEO, periodAt(parent, 0), periodAt(source, 0));
        EXPECT_FALSE(reader.seekInfoChanged(AVMEDIA_TYPE_VIDEO, info));
    }
}

// Both streams of a looping clip, read in turns of uneven length, keep all of every pass.
TYPED_TEST(PacketReader, StreamsLoopWithoutLosingPackets) {
    SourceSettingAttribute settings;
    settings.setTrimPoint(0, 2000000);
    settings.loop = true;
    TypeParam reader(fixture("bars.mp4"), kDemuxBoth, settings);
    const PlayPeriod start = periodAt(0, 0);
    // Indexed by media type: FFmpeg numbers video 0 and audio 1.
    AVPacketPtsInfo info[2];
    std::vector<int64_t> times[2];
    reader.seekStream(AVMEDIA_TYPE_VIDEO, start, start);
    reader.seekStream(AVMEDIA_TYPE_AUDIO, start, start);
    AVPacketWithMetadata packet;
    for (int i = 0; i < 400; ++i) {
        const AVMediaType media = i % 40 < 30 ? AVMEDIA_TYPE_AUDIO : AVMEDIA_TYPE_VIDEO;
        ASSERT_TRUE(reader.readPacket(media, packet, info[media]));
        if (packet.packet->pts >= 0) {
            times[media].push_back(
                info[media].getStreamPtsFromRawPts(packet.wraps, packet.packet->pts));
        }
    }
    for (std::vector<int64_t>& stream : times) {
        // Packets come in decoding order, so they are sorted before gaps are measured. 81000 is
        // two pictures of 40000 and some rounding. The last few are left out, as pictures shown
        // before them may still be unread.
        std::sort(stream.begin(), stream.end());
        for (size_t i = 1; i + 4 < stream.size(); ++i) EXPECT_LE(stream[i] - stream[i - 1], 81000);
    }
}

TYPED_TEST(PacketReader, ChangedSpeedTellsWhereTheSameMomentIs) {
    TypeParam reader(fixture("bars.mp4"), kDemuxBoth, {});
    SourceSettingAttribute settings;
    settings.setTrimPoint(4000000, 0);
    reader.setSettingAttr(settings);
    settings.tone.setSpeed(2);
    // The result is where the moment played so far lies under the new settings: 6 s of source,
    // which double speed reaches after 3 s.
    EXPECT_EQ(reader.setSettingAttr(settings, 6000000), 3000000);
    settings.tone.setSpeed(1000);  // no faster than 100
    EXPECT_EQ(reader.setSettingAttr(settings, 3000000), 60000);
    // While set, this replaces the tone's speed. Here it halves it, so the same 6 s of source last
    // 12 s.
    settings.variableSpeed = "unit=sec;0=500;20=500";
    EXPECT_NEAR(reader.setSettingAttr(settings, 60000), 12000000, 2);
    settings.variableSpeed.clear();
    EXPECT_NEAR(reader.setSettingAttr(settings, 12000000), 60000, 2);
}

// Both come while the decode thread opens the file, or at any other moment of its first read.
TYPED_TEST(PacketReader, ASeekIsPlacedByTheSettingsBeforeIt) {
    SourceSettingAttribute slow;
    slow.tone.setSpeed(0.5);
    for (int round = 0; round < 100; ++round) {
        TypeParam reader(fixture("bars.mp4"), kDemuxBoth, {});
        AVPacketPtsInfo info;
        AVPacketWithMetadata packet;
        std::jthread decoder([&] { reader.readPacket(AVMEDIA_TYPE_VIDEO, packet, info); });
        // The pause grows from 0 to 1980 microseconds, so the calls below meet the first read at
        // different moments.
        std::this_thread::sleep_for(std::chrono::microseconds(20 * round));
        reader.setSettingAttr(slow);
        reader.seekStream(AVMEDIA_TYPE_VIDEO, periodAt(1, 8000000), periodAt(1, 8000000));
        // The thread writes to packet and info, so it must end before they are used here.
        decoder.join();
        ASSERT_TRUE(reader.readPacket(AVMEDIA_TYPE_VIDEO, packet, info));
        // At half speed 8 s of clip are 4 s of source. Placed by the old settings, the seek would
        // give 8000000.
        ASSERT_EQ(info.getAvailStartRawPts(0), 4000000) << round;
    }
}

TYPED_TEST(PacketReader, FileThatDoesNotOpenHasNothing) {
    TypeParam reader(fixture("missing.mp4"), kDemuxBoth, {});
    const SourceRawAttribute raw = reader.getSourceRawAttribute();
    EXPECT_FALSE(raw.hasAudio || raw.hasVideo);
    EXPECT_EQ(reader.getRealDuration(), 0);
    AVPacketPtsInfo info;
    EXPECT_TRUE(readFrom(reader, info, periodAt(0, 5), 1).empty());
}

}  // namespace
