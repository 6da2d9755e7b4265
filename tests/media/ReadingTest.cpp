/*
 * Compares what AVDemuxer and FFmpegAVStreamDecoder deliver with what ffprobe and ffmpeg say of
 * the same file, and then tries files that were joined, cut off or partly overwritten. Packets are
 * reduced to PacketFacts, so that time, size and key flag compare as values. decode sends a stream
 * through demuxer and decoder into a Hasher, which keeps one hash per picture and all sound as one
 * run of samples. Reading goes on from the last seek, and findBreak is negative where no break is
 * found.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <vector>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/decode/FFmpegAVStreamDecoder.h"
#include "kestrom/media/demux/AVDemuxer.h"
#include "kestrom/media/filter/FFmpegStreamFilter.h"
#include "tests/media/Tool.h"
#include "tests/support/FileContent.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/TemporaryFile.h"

extern "C" {
#include <libavutil/md5.h>
}

using namespace duzevuzuve;

namespace {

// The flags say which streams the tests look at, not all that the file holds: cover.mp3 has a
// picture, but a cover isn't read as a film.
struct MediaCase {
    const char* file;
    bool audio;
    bool video;
};

// googletest finds this by the argument's type; without it, failures would show the struct's raw
// bytes.
void PrintTo(const MediaCase& media, std::ostream* out) {
    *out << media.file;
}

std::string md5Of(const std::vector<uint8_t>& bytes) {
    return calMd5String(std::string(bytes.begin(), bytes.end()));
}

// Hashes every picture, or all sound together as 16-bit samples.
class Hasher : public AVDecodedDataReceiver, public AVStreamFilterDataReceiver {
public:
    void onDecodedDataRecvCB(AVFrame* frame) override {
        times.push_back(frame->pts);
        if (frame->width) {
            // An alignment of 1 packs the rows without padding, whose bytes and length would
            // otherwise get into the hash. ffmpeg's framemd5 hashes packed pictures too.
            std::vector<uint8_t> bytes(av_image_get_buffer_size(AVPixelFormat(frame->format),
                                                                frame->width, frame->height, 1));
            av_image_copy_to_buffer(bytes.data(), int(bytes.size()), frame->data, frame->linesize,
                                    AVPixelFormat(frame->format), frame->width, frame->height, 1);
            pictures.push_back(md5Of(bytes));
        } else {
            // Converted sound comes back through onAVStreamFilterReceived. What the filter still
            // holds at the end comes when decode calls filterEOF.
            toSamples.filterPushRecv(frame, this);
        }
    }
    void onAVStreamFilterReceived(AVStreamFilter*, AVFrame* frame) override {
        // Packed 16-bit sound lies in data[0] alone: 1024 samples in two channels are 4096 bytes.
        const int size = frame->nb_samples * frame->channels * 2;
        samples.insert(samples.end(), frame->data[0], frame->data[0] + size);
    }

    std::vector<std::string> pictures;
    std::vector<int64_t> times;
    std::vector<uint8_t> samples;
    FFmpegStreamFilter toSamples{"aformat=sample_fmts=s16", false};
};

// Appends to the hasher, so several pieces can be decoded into one, as if they were a single film.
void decode(const std::string& path, bool audio, Hasher& hasher) {
    const auto demuxer = AVDemuxer::createDemuxer(path);
    EXPECT_EQ(demuxer->prepare(audio ? kDemuxAudio : kDemuxVideo), 0);
    FFmpegAVStreamDecoder decoder;
    EXPECT_TRUE(decoder.open(demuxer->getAVStreamParameters(audio)));
    const AVPacketPtr packet = newAVPacket();
    while (demuxer->read(packet.get(), audio)) {
        EXPECT_GE(decoder.decodePushRecv(packet.get(), &hasher), 0);
        av_packet_unref(packet.get());
    }
    // Decoders hold pictures back for reordering. decodeEOF fetches them and answers AVERROR_EOF
    // once nothing is left. The filter is flushed after that, because the decoder's last sound
    // still has to pass through it.
    EXPECT_EQ(decoder.decodeEOF(&hasher), AVERROR_EOF);
    hasher.toSamples.filterEOF(&hasher);
}

struct PacketFacts {
    int64_t pts;
    int size;
    bool key;
    bool operator==(const PacketFacts& other) const {
        constexpr int64_t kRounding = 1000;  // in a few containers, but not by the reader
        return std::abs(pts - other.pts) <= kRounding && size == other.size && key == other.key;
    }
};

void PrintTo(const PacketFacts& packet, std::ostream* out) {
    *out << packet.pts << (packet.key ? "K" : " ") << packet.size;
}

PacketFacts factsOf(const AVPacket* packet) {
    return {packet->pts, packet->size, (packet->flags & AV_PKT_FLAG_KEY) != 0};
}

// What ffprobe says of the same packets, by the file's own clock.
std::vector<PacketFacts> probedPackets(const std::string& path, bool audio) {
    std::vector<PacketFacts> packets;
    for (const std::string& line : toolLines(
             "ffprobe", std::string("-select_streams ") + (audio ? "a:0" : "v:0") +
                            " -show_entries packet=pts_time,size,flags -of csv=p=0 " + path)) {
        // A line such as 0.080000,1234,K__ becomes 80000, 1234 and true. The time is rounded,
        // since the product with 1e6 may fall just below the whole number.
        const auto fields = split(line, ',');
        if (fields.size() < 3) continue;  // side data
        packets.push_back(
            {std::llround(std::stod(fields[0]) * 1e6), std::stoi(fields[1]), fields[2][0] == 'K'});
    }
    return packets;
}

// Reads from the demuxer's present place to the end, so after a seek it gives the rest of the
// stream.
std::vector<PacketFacts> readPackets(AVDemuxer& demuxer, bool audio) {
    std::vector<PacketFacts> packets;
    const AVPacketPtr packet = newAVPacket();
    for (; demuxer.read(packet.get(), audio); av_packet_unref(packet.get()))
        packets.push_back(factsOf(packet.get()));
    return packets;
}

}  // namespace

class Reading : public testing::TestWithParam<MediaCase> {};

INSTANTIATE_TEST_SUITE_P(
    Containers, Reading,
    testing::Values(MediaCase{"bframes.mp4", true, true}, MediaCase{"bframes.mov", true, true},
                    MediaCase{"bframes.mkv", true, true}, MediaCase{"bframes.ts", true, true},
                    MediaCase{"bframes.flv", true, true}, MediaCase{"vp9.webm", true, true},
                    MediaCase{"hlg.mp4", false, true}, MediaCase{"cover.mp3", true, false},
                    MediaCase{"audio_only.m4a", true, false}, MediaCase{"sound.flac", true, false},
                    MediaCase{"sound.wav", true, false}, MediaCase{"still.jpg", false, true},
                    MediaCase{"still.png", false, true}, MediaCase{"still.webp", false, true},
                    MediaCase{"animated.png", false, true}, MediaCase{"animated.gif", false, true}),
    [](const auto& info) {
        // Test names may not contain dots, so bframes.mp4 becomes bframes_mp4.
        std::string name = info.param.file;
        std::replace(name.begin(), name.end(), '.', '_');
        return name;
    });

TEST_P(Reading, GivesThePacketsThatFfprobeLists) {
    const std::string path = fixture(GetParam().file);
    for (const bool audio : {true, false}) {
        if (!(audio ? GetParam().audio : GetParam().video)) continue;
        const auto demuxer = AVDemuxer::createDemuxer(path);
        ASSERT_EQ(demuxer->prepare(kDemuxBoth, true), 0);
        const std::vector<PacketFacts> packets = readPackets(*demuxer, audio);
        std::vector<PacketFacts> probed = probedPackets(path, audio);
        ASSERT_FALSE(packets.empty() || probed.empty());
        // ffprobe's clock may start elsewhere than the demuxer's. If its first packet is at
        // 1400000 and ours at 0, then 1400000 is taken from all of its times, and the distances
        // between packets must agree.
        const int64_t start = probed[0].pts - packets[0].pts;
        for (PacketFacts& packet : probed) packet.pts -= start;
        EXPECT_EQ(packets, probed);
    }
}

TEST_P(Reading, SeeksToAKeyFrameBeforeTheTime) {
    const bool audio = !GetParam().video;
    const auto demuxer = AVDemuxer::createDemuxer(fixture(GetParam().file));
    ASSERT_EQ(demuxer->prepare(kDemuxBoth), 0);
    if (demuxer->duration() < 3000000) GTEST_SKIP() << "a picture";
    // The targets jump back and forth, so reading on can't pass for seeking. The packet found may
    // lie up to two seconds before the target, and one microsecond behind it for rounding.
    for (const int64_t target : {2500000, 100000, 0, 2999999, 1960000}) {
        SCOPED_TRACE(target);
        ASSERT_GE(demuxer->seekToUs(target), 0);
        const AVPacketPtr packet = newAVPacket();
        ASSERT_TRUE(demuxer->read(packet.get(), audio));
        EXPECT_TRUE(packet->flags & AV_PKT_FLAG_KEY);
        EXPECT_LE(packet->pts, target + 1);
        EXPECT_GE(packet->pts, target - 2000000);
    }
}

// The picture of this film is renewed in stripes once a second, and at once every four seconds.
TEST(Reading, SeeksNoFartherBackThanToTheLastKeyFrame) {
    const std::string path =
        makeMedia("stripes.ts",
                  "-f lavfi -i testsrc2=s=640x96:r=25:d=14 -c:v libx264 -preset ultrafast "
                  "-force_key_frames 'expr:gte(t,4*n_forced)' -x264-params "
                  "intra-refresh=1:keyint=25:bframes=2");
    const auto demuxer = AVDemuxer::createDemuxer(path);
    ASSERT_EQ(demuxer->prepare(kDemuxVideo), 0);
    const std::vector<PacketFacts> all = readPackets(*demuxer, false);
    // The integer division below finds the last full key frame: 7 s gives 4000000 and 8 s gives
    // 8000000. A start between that and the target is accepted too.
    for (const int64_t seconds : {1, 5, 7, 8, 10, 11, 13}) {
        SCOPED_TRACE(seconds);
        ASSERT_EQ(demuxer->seekToUs(seconds * 1000000), 0);
        const std::vector<PacketFacts> rest = readPackets(*demuxer, false);
        ASSERT_FALSE(rest.empty());
        EXPECT_GE(rest.front().pts, seconds / 4 * 4000000);
        EXPECT_LE(rest.front().pts, seconds * 1000000);
        // Compared from the end backwards: what follows the seek must be the tail of the whole
        // list, with no packet missing or repeated.
        EXPECT_TRUE(std::equal(rest.rbegin(), rest.rend(), all.rbegin()));
    }
}

TEST_P(Reading, DecodesWhatFfmpegDecodes) {
    const std::string path = fixture(GetParam().file);
    if (GetParam().video) {
        Hasher ours;
        decode(path, false, ours);
        std::vector<std::string> theirs;
        // -noautorotate keeps the pictures as coded, and passthrough neither repeats nor drops any
        // to even out the rate. In framemd5's lines the hash comes last; those that begin with #
        // are its header.
        for (const std::string& line :
             toolLines("ffmpeg",
                       "-noautorotate -i " + path + " -map 0:v:0 -vsync passthrough -f framemd5 -"))
            if (line[0] != '#') theirs.push_back(line.substr(line.rfind(' ') + 1));
        EXPECT_EQ(ours.pictures, theirs);
        EXPECT_TRUE(std::is_sorted(ours.times.begin(), ours.times.end()));
    }
    if (GetParam().audio) {
        Hasher ours;
        decode(path, true, ours);
        // One hash covers all samples, so even a single one too many at either end, such as
        // padding from the encoder, would change it.
        const auto theirs =
            toolLines("ffmpeg", "-i " + path + " -map 0:a:0 -c:a pcm_s16le -f md5 -");
        EXPECT_EQ("MD5=" + md5Of(ours.samples), theirs.at(0));
    }
}

// Joined as people join them: by writing one file behind the other.
TEST(Reading, PlaysJoinedRecordingsAsOneFilm) {
    const std::string song = fixture("song.ogg");
    const std::string finer =  // has other tables
        makeMedia("finer.ogg", "-f lavfi -i sine=900:d=3 -c:a libvorbis -q:a 8");
    const std::string other =  // of which the streams have other numbers
        makeMedia("other.ts", "-i " + fixture("bframes.ts") + " -c copy -mpegts_start_pid 0x1011");
    // One picture in 15 s makes four in 60 s, so the times leap within a recording as well as
    // where two of them meet.
    const std::string slides =  // whose clock leaps
        makeMedia("slides.mpg", "-f lavfi -i testsrc2=s=160x96:r=1/15:d=60 -c:v mpeg2video -q:v 2");
    const struct {
        const char* name;
        std::vector<std::string> pieces;
    } cases[] = {
        {"joined.ts", {fixture("bframes.ts"), fixture("film.ts"), other, fixture("bframes.ts")}},
        {"joined.mts", {fixture("film.mts"), fixture("film.mts")}},
        {"joined.mpg", {fixture("film.mpg"), fixture("film.mpg")}},
        {"joined_slides.mpg", {slides, fixture("film.mpg"), slides}},
        {"joined_film.ogg", {fixture("film.ogg"), fixture("film.ogg")}},
        {"joined_songs.ogg", {song, finer, song}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        const std::string path = joinMedia(each.name, each.pieces);
        const auto whole = AVDemuxer::createDemuxer(path);
        ASSERT_EQ(whole->prepare(kDemuxBoth), 0);
        const bool video = whole->hasStream(false);
        // Where the present piece begins in the joined film: the sum of the durations before it.
        // Behind a piece of 4000000, the time 1300000 of the next one is sought at 5300000.
        int64_t start = 0;
        Hasher expected;
        for (const std::string& piece : each.pieces) {
            const auto alone = AVDemuxer::createDemuxer(piece);
            ASSERT_EQ(alone->prepare(video ? kDemuxVideo : kDemuxAudio), 0);
            for (const int64_t time : {2900000, 1300000, 0}) {
                ASSERT_EQ(alone->seekToUs(time), 0);
                ASSERT_EQ(whole->seekToUs(start + time), 0);
                const AVPacketPtr packet = newAVPacket(), found = newAVPacket();
                ASSERT_TRUE(alone->read(packet.get(), !video));
                ASSERT_TRUE(whole->read(found.get(), !video));
                packet->pts += start;
                EXPECT_EQ(factsOf(found.get()), factsOf(packet.get()));
            }
            start += alone->duration();
            decode(piece, !video, expected);
        }
        EXPECT_EQ(whole->duration(), start);
        Hasher found;
        decode(path, !video, found);
        // Equal hashes show that nothing is lost, repeated or spoiled at the joins, and the sorted
        // times that the clock never runs back there.
        EXPECT_EQ(found.pictures, expected.pictures);
        EXPECT_EQ(md5Of(found.samples), md5Of(expected.samples));
        EXPECT_TRUE(std::is_sorted(found.times.begin(), found.times.end()));
    }
}

// What a reader has noted of a file on its way doesn't change where a seek leads.
TEST(Reading, SeeksBehindTheEndAsItDidBefore) {
    for (const char* file : {"song.ogg", "film.ogg", "film.mp3", "film.mkv", "film.ts"}) {
        const auto unread = AVDemuxer::createDemuxer(fixture(file));
        const auto read = AVDemuxer::createDemuxer(fixture(file));
        for (const auto& demuxer : {unread, read})
            ASSERT_EQ(demuxer->prepare(kDemuxAudio, true), 0);
        const AVPacketPtr expected = newAVPacket(), found = newAVPacket();
        // The target starts 100 ms before the end and goes back by 400 ms a round. Before each
        // seek one demuxer is read to its end and so has met the whole file, while the other reads
        // just one packet after each seek.
        for (int64_t time = read->duration() - 100000; time > 0; time -= 400000) {
            while (read->read(found.get(), true)) av_packet_unref(found.get());
            ASSERT_EQ(unread->seekToUs(time), 0);
            ASSERT_EQ(read->seekToUs(time), 0);
            ASSERT_TRUE(unread->read(expected.get(), true));
            ASSERT_TRUE(read->read(found.get(), true));
            EXPECT_EQ(factsOf(found.get()), factsOf(expected.get())) << file << ' ' << time;
            av_packet_unref(expected.get());
            av_packet_unref(found.get());
        }
    }
}

// One that was cut out of a longer recording begins with pictures that refer to earlier ones.
TEST(Reading, JoinsRecordingsAtAWholePicture) {
    const std::string film = fixture("film.ts");
    const std::string open =
        makeMedia("open.ts", "-i " + fixture("open_gop_h264.mp4") + " -c copy");
    std::ifstream file(open, std::ios::binary);
    file.seekg(std::streamoff(std::filesystem::file_size(open) / 3));
    const std::string rest = temporaryFile("rest.ts");
    std::ofstream(rest, std::ios::binary) << file.rdbuf();

    Hasher first, second, joined;
    decode(film, false, first);
    decode(open, false, second);
    decode(joinMedia("cut_and_joined.ts", {film, rest}), false, joined);
    // Two thirds of the second recording's bytes are left, so more than half of its pictures must
    // appear. An almost empty rest would make the comparison below worthless.
    ASSERT_GT(joined.pictures.size(), first.pictures.size() + second.pictures.size() / 2);
    const auto join = joined.pictures.begin() + int(first.pictures.size());
    EXPECT_TRUE(std::equal(first.pictures.begin(), first.pictures.end(), joined.pictures.begin()));
    // The pictures behind the join are compared with as many from the end of the second film: 70
    // of them with its last 70. One decoded without its references would differ.
    EXPECT_TRUE(std::equal(join, joined.pictures.end(),
                           second.pictures.end() - (joined.pictures.end() - join)));
}

static int countPackets(AVDemuxer& demuxer, bool audio) {
    int count = 0;
    for (const AVPacketPtr packet = newAVPacket(); demuxer.read(packet.get(), audio);
         av_packet_unref(packet.get()))
        ++count;
    return count;
}

// The sound behind the last picture may be a film's end, or all that is left of its rest.
TEST(Reading, TellsLostPicturesFromAShorterFilm) {
    const std::string whole = makeMedia(
        "long_sound.mkv", "-f lavfi -i testsrc2=s=320x180:r=25:d=6 -f lavfi -i sine=d=20 -g 25");
    std::string content = contentOf(whole);
    std::vector<size_t> clusters;
    // Notes where each cluster begins. ++at steps past the last find, or the search would return
    // it for ever.
    for (size_t at = 0; (at = content.find("\x1F\x43\xB6\x75", at)) != std::string::npos; ++at)
        clusters.push_back(at);
    ASSERT_GT(clusters.size(), 4);
    // Overwrites from 2000 bytes into the fourth cluster up to the last one, which stays whole.
    // The file keeps its size and still has sound at its end, while pictures are missing before
    // it.
    std::fill(&content[clusters[3] + 2000], &content[clusters.back()], '~');
    const std::string torn = writeFile(temporaryFile("torn.mkv"), content);
    for (const std::string& path : {whole, torn}) {
        SCOPED_TRACE(path);
        const auto demuxer = AVDemuxer::createDemuxer(path);
        ASSERT_EQ(demuxer->prepare(kDemuxVideo), 0);
        // Both sides are truth values: the whole film must give its 6 * 25 = 150 pictures, the
        // torn one any other number.
        EXPECT_EQ(countPackets(*demuxer, false) == 150, path == whole);
        EXPECT_EQ(demuxer->findBreak() < 0, path == whole);
    }
}

// Its clock leaps, but no other recording begins there.
TEST(Reading, TakesNoStrayBlockForARecording) {
    for (const char* film : {"film.ts", "film.mpg"}) {
        std::string content = contentOf(fixture(film));
        // Swaps 8192 bytes at a third of the file with those at its half. The places are a sixth
        // of the file apart, so from a size of 49152 bytes on the blocks don't overlap.
        const auto third = content.begin() + int(content.size() / 3);
        std::swap_ranges(third, third + 8192, content.begin() + int(content.size() / 2));
        const auto demuxer = AVDemuxer::createDemuxer(
            writeFile(temporaryFile(std::string("stray_") + film), content));
        ASSERT_EQ(demuxer->prepare(kDemuxBoth), 0);
        EXPECT_TRUE(demuxer->pieces().empty()) << film;
    }
}

// Nothing in the packets tells how long a last picture stands.
TEST(Reading, TakesALongLastPictureForWhole) {
    // At a rate of 0.1 each picture stands for 10 s, so the last of the five comes 10 s before the
    // end. In song a single picture stands while the sound runs for 20 s. Neither may be taken for
    // a loss.
    const std::string slides = "-f lavfi -i testsrc2=s=160x96:r=0.1:d=50 ";
    const std::string song = "-f lavfi -i testsrc2=s=160x96:d=0.04 -f lavfi -i sine=d=20 ";
    for (const std::string& path : {
             makeMedia("slides.wmv", slides + "-c:v wmv2"),
             makeMedia("slides.avi", slides + "-c:v mpeg4"),
             makeMedia("slides.flv", slides + "-c:v libx264"),
             makeMedia("short_song.ts", slides + "-f lavfi -i sine=d=20 -c:v libx264"),
             makeMedia("one_picture.flv", song + "-c:v libx264"),
         })
        for (const bool audio : {false, true}) {
            SCOPED_TRACE(path);
            const auto demuxer = AVDemuxer::createDemuxer(path);
            ASSERT_EQ(demuxer->prepare(audio ? kDemuxAudio : kDemuxVideo), 0);
            if (!demuxer->hasStream(audio)) continue;
            EXPECT_GT(countPackets(*demuxer, audio), 0);
            EXPECT_LT(demuxer->findBreak(), 0);
        }
}

// Readers of such files tell the length of what is left, or a wrong one. A recording whose header
// was never finished may end anywhere.
TEST(Reading, TellsDownloadsThatBrokeOffFromRecordings) {
    const std::string film =
        "-f lavfi -i testsrc2=s=160x96:d=20 -f lavfi -i sine=d=20 -qmin 1 -b:v 1M ";
    // recorded marks files made with -seekable 0, where the muxer can't go back to write the final
    // sizes into the header. faststart puts the index of the MP4 at the front; at the end it would
    // be cut off, and the file couldn't be opened.
    const struct {
        std::string whole;
        bool recorded = false;
    } cases[] = {
        {makeMedia("blocks.wav", "-f lavfi -i sine=d=20 -c:a adpcm_ms")},
        {makeMedia("download.wav", "-f lavfi -i sine=d=20")},
        {makeMedia("download.avi", film)},
        {makeMedia("download.wmv", film + "-c:v wmv2 -c:a wmav2")},
        {makeMedia("download.mkv", film)},
        {makeMedia("download.mp4", film + "-movflags faststart")},
        {makeMedia("recorded.wav", "-f lavfi -i sine=d=20 -seekable 0"), true},
        {makeMedia("recorded.avi", film + "-seekable 0"), true},
        {makeMedia("recorded.wmv", film + "-c:v wmv2 -c:a wmav2 -seekable 0"), true},
    };
    for (const auto& each : cases) {
        const std::string content = contentOf(each.whole);
        // 92 % leaves about 18.4 s and must count as broken off; 97 % leaves about 19.4 s and must
        // not.
        for (const int percent : {80, 92, 97, 100}) {  // of 20 s: one second may be missing
            SCOPED_TRACE(std::to_string(percent) + " % of " + each.whole);
            const std::string path =
                writeFile(temporaryFile("torn" + each.whole.substr(each.whole.size() - 4)),
                          content.substr(0, content.size() * percent / 100));
            const auto demuxer = AVDemuxer::createDemuxer(path);
            ASSERT_EQ(demuxer->prepare(kDemuxBoth), 0);
            // Whatever the header says, or fails to say, the length must not come out far above 20
            // s.
            EXPECT_LT(demuxer->duration(), 21000000);
            // A recording passes at every percentage, even at 80, since its header promises no
            // length that could be missed.
            EXPECT_EQ(demuxer->findBreak() < 0, percent >= 97 || each.recorded);
        }
    }
}
