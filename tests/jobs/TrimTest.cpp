/*
 * Cuts films with VideoAccurateTrimer and compares the result, picture by picture, with the
 * decoded source. The trimmer takes an input, an output, a start and an end in microseconds, and
 * run() answers 0 or a negative error. Frame numbers follow from the times: at 25 fps a frame
 * lasts 40000 us, and the frames at both ends belong to the result. Pictures are compared with
 * some tolerance, since those near a cut are encoded anew, while copied packets are recognised by
 * their bytes.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>

#include "kestrom/jobs/trim/VideoAccurateTrimer.h"
#include "tests/support/FileContent.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/MediaFile.h"
#include "tests/support/TemporaryFile.h"
#include "tests/support/Watched.h"

using namespace duzevuzuve;

namespace {

using Packets = std::map<int64_t, std::string>;  // by time of showing, us

// Packets are read in decoding order, so B-frames come out of turn; the map sorts them by pts. Of
// two packets with the same time, the later one stays.
Packets readPackets(const std::string& path) {
    Packets packets;
    AVFormatContext* file = nullptr;
    avformat_open_input(&file, path.c_str(), nullptr, nullptr);
    const AVPacketPtr packet = newAVPacket();
    // The packet has to be released before the next read fills it again. Its bytes go with it,
    // which is why they are copied into a string first.
    for (; av_read_frame(file, packet.get()) >= 0; av_packet_unref(packet.get())) {
        const int64_t time = av_rescale_q(packet->pts, file->streams[0]->time_base, AV_TIME_BASE_Q);
        packets[time] = std::string(packet->data, packet->data + packet->size);
    }
    avformat_close_input(&file);
    return packets;
}

}  // namespace

// 25 fps with a key frame a second, so every group of pictures is 25 packets long.
TEST(AccurateTrimmer, CopiesWhatNoCutTouches) {
    const std::string mpeg4 =
        makeMedia("mpeg4.mp4", "-i " + fixture("bars.mp4") + " -t 4 -an -c:v mpeg4 -q:v 2");
    // Frames 30 to 120 hold the groups 50 to 74 and 75 to 99 whole, which makes 50 packets to
    // copy. Frames 30 to 49 and 100 to 120 belong to groups that are cut, so they need an encoder.
    // The MPEG-4 film is expected to have no packet copied.
    const struct {
        std::string file;
        int first, last;
        int copied;  // packets
    } cases[] = {
        {fixture("open_gop_h264.mp4"), 30, 120,
         0},  // only its first key frame can follow other pictures
        {fixture("closed_gop_h264.mp4"), 30, 120, 50},
        {fixture("open_gop_hevc.mp4"), 30, 120, 50},
        {fixture("open_gop_hevc.mp4"), 23, 98, 25},
        {fixture("closed_gop_h264.mp4"), 0, 60, 25},
        {mpeg4, 30, 60, 0},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.file + " from " + std::to_string(each.first));
        const std::string out = temporaryFile("trimmed.mp4"), &in = each.file;
        VideoAccurateTrimer trimmer({in, out, each.first * 40000, each.last * 40000});
        ASSERT_EQ(trimmer.run(), 0);

        // The source is decoded from its beginning, so that an index in it is a frame number of
        // the film.
        const auto source = MediaFile(in).decode(AVMEDIA_TYPE_VIDEO);
        const auto frames = MediaFile(out).decode(AVMEDIA_TYPE_VIDEO);
        // The end is inclusive: 30 to 120 gives 91 frames. The assertion also keeps the loop below
        // within the source.
        ASSERT_EQ(int(frames.size()), each.last - each.first + 1);
        for (size_t i = 0; i < frames.size(); ++i) {
            const int number = each.first + int(i);
            // Times stay those of the source: the first frame of a cut at 30 is expected at
            // 1200000 us, not at 0. The 100 us allow for rounding to the container's time base.
            ASSERT_NEAR(double(frames[i]->pts), number * 40000, 100);
            ASSERT_LT(watched::difference(*frames[i], *source[number]), 5) << "frame " << number;
        }
        // Here the film's headers stand in front of the new encoder's pictures, too.
        const auto moved = watched::pictures(makeMedia("moved.ts", "-i " + out + " -c copy"));
        ASSERT_EQ(moved.size(), frames.size());
        // Copying into another container changes no picture, so the limit is tighter here than for
        // pictures that went through an encoder.
        for (size_t i = 0; i < moved.size(); ++i)
            ASSERT_LT(watched::difference(*moved[i], *frames[i]), 1) << "moved frame " << i;

        const Packets before = readPackets(in);
        int copied = 0;
        for (const auto& [time, data] : readPackets(out)) {
            // Looks from 1 ms earlier, because a time may be rounded differently in the two files:
            // for 1200011 the search begins at 1199011 and still finds 1200000. Neighbours are 40
            // ms apart, so none of them is taken by mistake.
            const auto original = before.lower_bound(time - 1000);
            // Headers may stand in front of a copied picture, so only the end of the packet has to
            // agree. A picture that was encoded anew has other bytes and doesn't count.
            copied += original != before.end() && data.ends_with(original->second);
        }
        EXPECT_EQ(copied, each.copied);
    }
}

// What is cut within a group is encoded as the rest is.
TEST(AccurateTrimmer, KeepsTheColoursOfAnyFilm) {
    // Three seconds in groups of 25 frames. The encoder's name comes last on the command line, so
    // the string can carry a pixel format behind it.
    const auto make = [](const std::string& encoder) {
        return makeMedia("colours.mp4",
                         "-f lavfi -i testsrc2=s=160x120:r=25:d=3 -g 25 -preset ultrafast "
                         "-x265-params log-level=none:keyint=25 -c:v " +
                             encoder);
    };
    // The cut runs from frame 13 (520000 / 40000) to frame 63, which is 51 frames. Only the group
    // from 25 to 49 is whole; both ends are cut within a group, so encoded pictures meet those of
    // the film in one stream.
    const auto expectTrimmed = [](const std::string& film, int format) {
        const std::string out = temporaryFile("trimmed.mp4");
        ASSERT_EQ(VideoAccurateTrimer({film, out, 520'000, 2'520'000}).run(), 0);
        // The stream has one pixel format for all its pictures, so an encoder that chose another
        // would show here.
        EXPECT_EQ(MediaFile(out).stream(AVMEDIA_TYPE_VIDEO)->codecpar->format, format);
        const auto source = watched::pictures(film), frames = watched::pictures(out);
        ASSERT_EQ(frames.size(), 51U);
        for (size_t i = 0; i < frames.size(); ++i)
            ASSERT_LT(watched::difference(*frames[i], *source[i + 13]), 5) << "frame " << i;
    };
    for (const char* encoder :
         {"libx265 -pix_fmt gray", "libx265 -pix_fmt yuv420p12le", "libx264rgb"}) {
        SCOPED_TRACE(encoder);
        const std::string film = make(encoder);
        expectTrimmed(film, MediaFile(film).stream(AVMEDIA_TYPE_VIDEO)->codecpar->format);
    }
    // Nine bits: nobody encodes those, so all of it is converted.
    const std::string film = make("libx264 -pix_fmt yuv420p10le");
    std::string bytes = contentOf(film);
    const std::string tenBits = "\xA6\xCB", nineBits = "\xA4\x8B";  // in the film's header
    // The search for the two bytes begins at the avcC box, where MP4 keeps the H.264 headers, as
    // they could occur earlier by chance. If there is no such box, the second search starts at
    // npos and fails as well.
    ASSERT_NE(bytes.find(tenBits, bytes.find("avcC")), std::string::npos);
    // Two bytes replace two, so the sizes and offsets that the MP4 file stores remain right.
    bytes.replace(bytes.find(tenBits, bytes.find("avcC")), 2, nineBits);
    writeFile(film, bytes);
    // Makes sure that the change is understood as nine bits; otherwise the test below would be
    // about a ten-bit film.
    ASSERT_EQ(MediaFile(film).stream(AVMEDIA_TYPE_VIDEO)->codecpar->format, AV_PIX_FMT_YUV420P9);
    expectTrimmed(film, AV_PIX_FMT_YUV420P);
}

// What comes before the first key frame can't be shown, which is no damage.
TEST(AccurateTrimmer, TakesFilmsThatBeginWithinAGroup) {
    const std::string h264 =
        makeMedia("h264.ts", "-i " + fixture("closed_gop_h264.mp4") + " -map 0:v -c copy");
    const std::string hevc = makeMedia(
        "hevc.ts", "-i " + fixture("open_gop_hevc.mp4") + " -f lavfi -i sine -shortest -c:v copy");
    // The cut at 1.2 s is frame 30, in the middle of the group from 25 to 49. With -copyinkf
    // ffmpeg keeps the pictures before the next key frame, which it would drop otherwise.
    const std::string movie = makeMedia("begin.mp4", "-ss 1.2 -i " + h264 + " -c copy -copyinkf");
    const struct {
        std::string film;
        int64_t start;
    } cases[] = {
        {makeMedia("begin.ts", "-ss 1.2 -i " + h264 + " -c copy -copyinkf"), 200'000},
        {makeMedia("hevc_begin.ts", "-ss 1.2 -i " + hevc + " -c copy -copyinkf"), 0},
        {makeMedia("begin.mkv", "-ss 1.2 -i " + hevc + " -c copy"), 200'000},  // sound comes first
        {movie, 200'000},
        {movie, 1'300'000},  // there is no key frame a second earlier
    };
    // One source serves for all films, whether they were made from the H.264 or the HEVC fixture.
    const auto source = watched::pictures(fixture("open_gop_hevc.mp4"));
    for (const auto& each : cases) {
        SCOPED_TRACE(each.film + " from " + std::to_string(each.start));
        const std::string out = temporaryFile("trimmed.mp4");
        EXPECT_EQ(VideoAccurateTrimer({each.film, out, each.start, 3'000'000}).run(), 0);
        const auto frames = MediaFile(out).decode(AVMEDIA_TYPE_VIDEO);
        // Even the latest start, 1.3 s, leaves about 43 frames until 3 s. It also makes sure that
        // there is a first frame to look at.
        ASSERT_GT(frames.size(), 40U);
        // Which picture comes first depends on where decoding can begin, so any picture of the
        // source will do. A grey or broken one would resemble none.
        EXPECT_TRUE(std::ranges::any_of(source, [&frames](const auto& picture) {
            return watched::difference(*picture, *frames[0]) < 5;
        }));
    }
}

// Live streams renew their pictures bit by bit.
TEST(AccurateTrimmer, BeginsWithAWholePicture) {
    // With intra-refresh, x264 renews a part of each picture in turn instead of sending further
    // key frames. A decoder that starts in the middle has whole pictures only after a full round,
    // here up to 25 frames.
    const std::string live =
        makeMedia("live.mp4", "-i " + fixture("closed_gop_h264.mp4") +
                                  " -t 4 -an -c:v libx264 -preset ultrafast -x264-params "
                                  "intra-refresh=1:keyint=25:bframes=2");
    const std::string out = temporaryFile("trimmed.mp4");
    ASSERT_EQ(VideoAccurateTrimer({live, out, 2'200'000, 3'000'000}).run(), 0);
    const auto source = watched::pictures(live), frames = watched::pictures(out);
    // Frames 55 to 75, both included. Frame 55 is already compared, so decoding has to start well
    // before the cut.
    ASSERT_EQ(frames.size(), 21U);
    for (size_t i = 0; i < frames.size(); ++i)
        ASSERT_LT(watched::difference(*frames[i], *source[i + 55]), 5) << "frame " << i;
}

// The output is Matroska and is read by MediaFile directly, while the film is read through
// watched::pictures. The two must agree from the first frame on.
TEST(AccurateTrimmer, TurnsPicturesWhereTheContainerCantTell) {
    const std::string film = fixture("rotated.mp4"), out = temporaryFile("turned.mkv");
    ASSERT_EQ(VideoAccurateTrimer({film, out, 0, 500'000}).run(), 0);
    const auto source = watched::pictures(film);
    const auto frames = MediaFile(out).decode(AVMEDIA_TYPE_VIDEO);
    ASSERT_GT(frames.size(), 5U);
    for (size_t i = 0; i < frames.size(); ++i)
        ASSERT_LT(watched::difference(*frames[i], *source[i]), 5) << "frame " << i;
}

TEST(AccurateTrimmer, LeavesNoFileWhenItFails) {
    const std::string out = temporaryFile("no_trim.mp4"), film = temporaryFile("trim_me.mp4");
    std::filesystem::copy(fixture("closed_gop_h264.mp4"), film);
    // The film has 200 frames, so it ends at 8 s, long before this start. An end of 0 stands for
    // the end of the film.
    EXPECT_LT(VideoAccurateTrimer({film, out, 60'000'000, 0}).run(), 0);
    EXPECT_LT(VideoAccurateTrimer({temporaryFile("missing.mp4"), out, 0, 0}).run(), 0);
    EXPECT_LT(VideoAccurateTrimer({fixture("sound.wav"), out, 0, 0}).run(), 0);
    // Writing onto the input would destroy it; the count of 200 frames further down shows that it
    // is still whole.
    EXPECT_LT(VideoAccurateTrimer({film, film, 0, 1'000'000}).run(), 0);
    const std::string cutOff = temporaryFile("trim_cut_off.mp4");
    std::filesystem::copy(fixture("header_first.mp4"), cutOff);
    // The name of the fixture says that its header is in front, so the half that is left can still
    // be opened, but its packets end too early.
    std::filesystem::resize_file(cutOff, std::filesystem::file_size(cutOff) / 2);
    EXPECT_LT(VideoAccurateTrimer({cutOff, out, 500'000, 0}).run(), 0);
    // This has to come before the runs below, since those succeed and create the file.
    EXPECT_FALSE(std::filesystem::exists(out));
    // A hole in a group that is encoded anew: its decoder goes on behind it.
    const std::string hole =
        makeMedia("hole.ts", "-i " + fixture("closed_gop_h264.mp4") + " -c copy");
    const auto middle = std::streamoff(std::filesystem::file_size(hole) / 2);
    // Opening for reading as well keeps the rest of the file, where writing alone would empty it.
    // The temporary stream is closed at the end of the statement, so the trimmer finds the bytes
    // on disk.
    std::fstream(hole, std::ios::in | std::ios::out | std::ios::binary).seekp(middle)
        << std::string(5000, 'x');
    EXPECT_EQ(VideoAccurateTrimer({hole, out, 3'500'000, 4'500'000}).run(), 0);
    EXPECT_NEAR(MediaFile(out).seconds(AVMEDIA_TYPE_VIDEO), 1, 0.1);
    // The same file that failed above, but this end lies in the part that is left, so the missing
    // rest doesn't matter.
    EXPECT_EQ(VideoAccurateTrimer({cutOff, out, 500'000, 1'500'000}).run(), 0);
    EXPECT_EQ(MediaFile(film).decode(AVMEDIA_TYPE_VIDEO).size(), 200U);
    // 7960000 / 40000 is 199, the last frame, so exactly one is left.
    EXPECT_EQ(VideoAccurateTrimer({film, out, 7'960'000, 0}).run(), 0);
    EXPECT_EQ(MediaFile(out).decode(AVMEDIA_TYPE_VIDEO).size(), 1U);
}
