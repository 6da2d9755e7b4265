/*
 * Tests random access to single pictures, and the choosing and extracting of pictures by number
 * that builds on it. The number is read back from the image itself with
 * numbered_video::readNumber, so a wrong picture is noticed even if the reader's own index and
 * time agree. Times are microseconds: at 25 fps picture n stands at n * 40'000.
 */
#include <gtest/gtest.h>

#include "kestrom/jobs/frames/FrameExtraction.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/NumberedVideo.h"

using namespace duzevuzuve;

namespace {

const FrameExtractionConfig kGrey{.pixFmt = AV_PIX_FMT_GRAY8};

std::shared_ptr<VideoFrameReader> openFilm(const std::string& path,
                                           const FrameExtractionConfig& config = kGrey) {
    return createVideoFrameReader(JobInput(path), config, {});
}

}  // namespace

// The films show their numbers from 0.
TEST(FrameReader, GivesThePictureWithTheNumberWhateverWasAskedBefore) {
    // Eight seconds at 25 fps make 200 pictures, enough for index 149 below. B-frames make the
    // order of decoding differ from the order of showing.
    const std::string numbered = "-i " + fixture("bars.mp4") + " -t 8 -an -bf 2 -q:v 2 ";
    for (const std::string& film : {fixture("open_gop_h264.mp4"), fixture("open_gop_hevc.mp4"),
                                    fixture("closed_gop_h264.mp4"), fixture("hole.mkv"),
                                    makeMedia("sparse.mpg", numbered + "-c:v libx264 -f vob"),
                                    makeMedia("frames.avi", numbered + "-c:v mpeg4"),
                                    makeMedia("frames.mpg", numbered + "-c:v mpeg2video -f vob"),
                                    makeMedia("frames.ts", numbered + "-c:v libx264")}) {
        SCOPED_TRACE(film);
        const auto reader = openFilm(film);
        ASSERT_TRUE(reader);
        // Steps forward, steps back and far jumps alternate, because one reader serves them all
        // and the position left by one call must not shift the next result.
        for (const int index : {0,  1,  2,  1,  24, 25, 26, 23, 22, 21, 74, 99, 100, 101,
                                98, 97, 50, 49, 48, 47, 46, 51, 52, 0,  75, 73, 140, 149}) {
            const auto frame = reader->readFrame(index);
            ASSERT_TRUE(frame) << index;
            ASSERT_EQ(numbered_video::readNumber(*frame), index);
        }
        EXPECT_FALSE(reader->readFrame(-1));
        EXPECT_FALSE(reader->readFrame(int(reader->tsMgr().frameTimes.size())));
    }
}

TEST(FrameReader, CountsFromWhereAnEditBegins) {
    // Copied video has to begin at a key frame, so the file may hold pictures before the cut that
    // its edit list hides. Number 0 must be the first one shown: 3.2 s * 25 = 80.
    const std::string edited =
        makeMedia("edited.mov", "-ss 3.2 -i " + fixture("bars.mp4") + " -an -c copy");
    const auto reader = openFilm(edited);
    ASSERT_TRUE(reader);
    for (const int index : {0, 40, 5}) {
        const auto frame = reader->readFrame(index);
        ASSERT_TRUE(frame);
        EXPECT_EQ(numbered_video::readNumber(*frame), 80 + index);
    }
}

TEST(FrameReader, TurnsAndShrinks) {
    // The size is meant before the turn, so 160x120 comes out as 120x160.
    const auto reader = openFilm(fixture("rotated.mp4"), {160, 120, AV_PIX_FMT_RGB24});
    ASSERT_TRUE(reader);
    const auto frame = reader->readFrame(7);
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->width, 120);
    EXPECT_EQ(frame->height, 160);
    EXPECT_EQ(frame->format, AV_PIX_FMT_RGB24);
    EXPECT_FALSE(openFilm(fixture("sound.wav")));
    EXPECT_FALSE(openFilm("missing.mp4"));
}

TEST(FrameExtraction, ChoosesNumbersInARange) {
    using enum FrameExtractionStrategy;
    const auto reader = openFilm(fixture("bars.mp4"));  // 25 fps
    const struct {
        // Both ends count: 0 to 3'000'000 reaches pictures 0 to 75. A start behind the film's end
        // falls back to its last picture, 499.
        int64_t start, end;
        FrameExtractionStrategy strategy;
        // In seconds; 0 takes every picture of the range, and 1e12 just the first.
        double interval;
        // Where the interval would yield more than this, the pictures spread over the whole range
        // instead: four become 0, 37, 75, with 37.5 cut down. A count of one takes the middle, 37.
        int maxCount;
        std::vector<int> indices;
    } cases[] = {
        {0, 3'000'000, fixedInterval, 1, INT_MAX, {0, 25, 50, 75}},
        {0, 3'000'000, fixedInterval, 1, 3, {0, 37, 75}},
        {0, 3'000'000, evenSpread, 0, 4, {0, 25, 50, 75}},
        {0, 3'000'000, evenSpread, 0, 1, {37}},
        {0, 3'000'000, evenSpread, 0, 0, {}},
        {1'000'000, 1'080'000, evenSpread, 0, 10, {25, 26, 27}},
        {1'000'000, 1'080'000, fixedInterval, 0, 10, {25, 26, 27}},
        {1'000'000, 1'080'000, fixedInterval, 1e12, 10, {25}},
        {60'000'000, INT64_MAX, fixedInterval, 1, 10, {499}},
        {20'000, 20'000, evenSpread, 0, 2, {0}},  // in the middle between two
    };
    for (const auto& each : cases)
        EXPECT_EQ(calculateFrameIndices(*reader, {each.start, each.end}, each.strategy,
                                        each.interval, each.maxCount),
                  each.indices);
}

TEST(FrameExtraction, StopsWhenItIsCancelled) {
    const auto reader = openFilm(fixture("bars.mp4"));
    std::vector<int> seen;
    FrameExtractionCallback callback;
    callback.onFrame = [&](ExtractedFrame& frame, size_t, size_t count) {
        EXPECT_EQ(numbered_video::readNumber(*frame.frame), frame.frameIndex);
        EXPECT_EQ(frame.timestamp, frame.frameIndex * 40000);
        // Counts the numbers asked for, including 9999, for which no picture comes.
        EXPECT_EQ(count, 4U);
        seen.push_back(frame.frameIndex);
    };
    // A number the film lacks is passed over without failing the run, and the rest keep the order
    // asked for.
    EXPECT_TRUE(extractVideoFrames(*reader, {3, 9999, 60, 10}, callback));
    EXPECT_EQ(seen, (std::vector{3, 60, 10}));
    // Three are seen already, so the second run gives one more picture, then stops and returns
    // false.
    callback.cancel = [&] { return seen.size() == 4; };
    EXPECT_FALSE(extractVideoFrames(*reader, {3, 4, 5, 6}, callback));
    EXPECT_EQ(seen.size(), 4U);
}
