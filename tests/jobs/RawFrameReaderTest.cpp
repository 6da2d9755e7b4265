/*
 * Tests reading decoded frames in order from a range of a file, and how a job's output size and
 * rate are chosen. A reader is built from an input and the wanted attributes, prepareReader starts
 * it or moves it to another range, and read then gives frame after frame. At the end read returns
 * true with a null frame; on an error it returns false and errorCode says why. Ranges and pts are
 * microseconds, so picture n of a 25 fps film stands at n * 40'000.
 */
#include "kestrom/jobs/AVRawFrameReader.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "kestrom/jobs/VideoHandlerCommon.h"
#include "tests/support/Fixtures.h"
#include "tests/support/MadeMedia.h"
#include "tests/support/NumberedVideo.h"
#include "tests/support/TemporaryFile.h"

using namespace duzevuzuve;

namespace {

// Names no format, size or rate, for tests that ask only which pictures come and when.
const AVSampleAttributes kPictures(AV_PIX_FMT_NONE, 0, 0, {0, 1});

JobInput part(const std::string& name, int64_t start, int64_t end) {
    JobInput input(fixture(name));
    input.trim.setRange(start, end);
    return input;
}

// The end and an error both stop the loop, so a test that must tell them apart has to look at
// errorCode.
std::vector<std::shared_ptr<AVFrame>> readAll(AVRawFrameReader& reader) {
    std::vector<std::shared_ptr<AVFrame>> frames;
    std::shared_ptr<AVFrame> frame;
    while (reader.read(frame, true) && frame) frames.push_back(frame);
    return frames;
}

}  // namespace

TEST(RawFrameReader, CutsToTheFrame) {
    AVRawFrameReader reader(part("bars.mp4", 5'000'000, 7'000'000), kPictures, {},
                            {.rebaseTimestamps = true});
    ASSERT_TRUE(reader.prepareReader());
    const auto frames = readAll(reader);
    // The end of the range is left out: 5 s is picture 125 and 7 s would be 175, so 174 is the
    // last.
    ASSERT_EQ(frames.size(), 50U);
    for (int i = 0; i < 50; ++i) {
        EXPECT_EQ(numbered_video::readNumber(*frames[i]), 125 + i);
        EXPECT_EQ(frames[i]->pts, i * 40000);
    }
    // Decoding has to start at a key frame, which may lie before 5 s, so more packets are read
    // than pictures given.
    EXPECT_GT(reader.statistics().packetCount, 50);
    EXPECT_LE(reader.statistics().minPts, 5'000'000);

    // The new range replaces the input's trim, and a reader that has reached its end can be used
    // again.
    ASSERT_TRUE(reader.prepareReader({30'000'000, INT64_MAX}));  // behind the end
    std::shared_ptr<AVFrame> frame;
    EXPECT_TRUE(reader.read(frame));
    EXPECT_FALSE(frame);
}

// As for a late thumbnail: from the key frame on, not from the file's beginning.
TEST(RawFrameReader, DecodesAsLittleOfATransportStreamAsOfAnMp4) {
    const auto decoded = [](const std::string& path) {
        JobInput input(path);
        input.checkInput();
        input.trim.setRange(18'500'000, 18'600'000);
        AVRawFrameReader reader(input, kPictures, {}, {});
        EXPECT_TRUE(reader.prepareReader());
        // 18.5 s * 25 = 462.5, so the first picture within the range is 463.
        EXPECT_EQ(numbered_video::readNumber(*readAll(reader).at(0)), 463);
        return reader.statistics().packetCount;
    };
    const std::string mp4 = fixture("bars.mp4");
    EXPECT_NEAR(decoded(makeMedia("bars.ts", "-i " + mp4 + " -c copy")), decoded(mp4), 5);
}

TEST(RawFrameReader, TimesPicturesThatTheFileDoesnt) {
    AVRawFrameReader reader(part("sparse.mpg", 0, INT64_MAX), kPictures, {}, {});
    ASSERT_TRUE(reader.prepareReader());
    const auto frames = readAll(reader);
    ASSERT_EQ(frames.size(), 125U);
    // The leeway of 1000 is small beside the 40'000 between two pictures, so a picture timed one
    // place off still fails.
    for (int i = 0; i < 125; ++i) EXPECT_NEAR(double(frames[i]->pts), i * 40000, 1000) << i;
    EXPECT_GE(reader.statistics().minPts, 0);
}

// A jump to a key frame whose time is a guess misses the pictures that are shown just before it.
TEST(RawFrameReader, CutsProgrammeStreamsToTheFrame) {
    JobInput film(makeMedia("tiny.mpg", "-i " + fixture("bars.mp4") +
                                            " -t 8 -an -s 160x90 -c:v mpeg2video -g 12 -bf 2"));
    film.checkInput();
    AVRawFrameReader reader(film, kPictures, {}, {});
    // With at most 12 pictures to a group, 26 starts in a row try every place within one.
    for (int i = 100; i < 126; ++i) {
        // Starts one millisecond early, so that rounding can't drop picture i; the one before it
        // lies 39 ms earlier and stays out.
        ASSERT_TRUE(reader.prepareReader({i * 40000 - 1000, INT64_MAX}));
        std::shared_ptr<AVFrame> frame;
        ASSERT_TRUE(reader.read(frame) && frame);
        EXPECT_EQ(numbered_video::readNumber(*frame), i);
    }
}

// A slide show, of which each slide stands for four seconds.
TEST(RawFrameReader, GivesPicturesThatStandSinceBeforeItsRange) {
    const std::string slides =
        makeMedia("slides.mp4", "-i " + fixture("bars.mp4") +
                                    " -an -vf \"select=not(mod(n\\,100))\" -vsync vfr "
                                    "-c:v libx264");
    AVRawFrameReader reader(JobInput(slides), kPictures, {}, {.repeatLast = true});
    // Slides begin at 0, 4, 8 s and so on. At 5 s number 100 is still standing and takes the start
    // of the range as its pts; only the range up to 9 s also reaches number 200, at 8 s.
    for (const int64_t end : {7'000'000, 9'000'000}) {
        ASSERT_TRUE(reader.prepareReader({5'000'000, end}));
        const auto frames = readAll(reader);
        // Up to 7 s there is just one slide, so the second frame must come from repeatLast.
        ASSERT_GE(frames.size(), 2U);
        EXPECT_EQ(numbered_video::readNumber(*frames[0]), 100);
        EXPECT_EQ(frames[0]->pts, 5'000'000);
        EXPECT_EQ(numbered_video::readNumber(*frames.back()), end < 8'000'000 ? 100 : 200);
    }
}

// Transparency may have fewer key frames than the colours. Sound may begin before the first
// picture.
TEST(RawFrameReader, BeginsWhereAllOfThePictureCanBeDecoded) {
    const std::string film = "-i " + fixture("film.mp4");
    const std::string cases[] = {
        makeMedia("clear.webm", film + " -an -pix_fmt yuva420p -c:v libvpx-vp9 -b:v 1M -cpu-used 8 "
                                       "-deadline realtime -auto-alt-ref 0"),
        makeMedia("old.flv", film + " -c:v flv -q:v 2 -c:a libmp3lame"),
    };
    for (const std::string& path : cases) {
        SCOPED_TRACE(path);
        AVRawFrameReader reader(JobInput(path), kPictures, {}, {});
        for (const int first : {65, 0}) {
            // Both containers keep times in whole milliseconds, hence 5 ms of leeway: for 65 the
            // range starts at 2'595'000, still behind picture 64 at 2'560'000.
            ASSERT_TRUE(reader.prepareReader({first * 40'000 - 5'000, INT64_MAX}));
            const auto frames = readAll(reader);
            EXPECT_EQ(reader.errorCode(), 0);
            ASSERT_EQ(frames.size(), size_t(125 - first));
            EXPECT_EQ(numbered_video::readNumber(*frames[0]), first);
        }
    }
}

TEST(RawFrameReader, ConvertsSoundAndPictures) {
    AVRawFrameReader sound(part("bars.mp4", 0, 2'000'000), {AV_SAMPLE_FMT_S16, 22050, 1}, {},
                           {.useFilter = true});
    ASSERT_TRUE(sound.prepareReader());
    int samples = 0;
    for (const auto& frame : readAll(sound)) {
        EXPECT_EQ(frame->format, AV_SAMPLE_FMT_S16);
        samples += frame->nb_samples;
    }
    // 2 s * 22'050 = 44'100 samples, with some leeway as sound comes in whole frames.
    EXPECT_NEAR(samples, 44100, 1024);

    JobInput turned = part("rotated.mp4", 0, INT64_MAX);
    turned.checkInput();
    AVRawFrameReader small(turned, {AV_PIX_FMT_GRAY8, 160, 120, {10, 1}}, {},
                           {.convertFps = true, .applyRotation = true, .useFilter = true});
    ASSERT_TRUE(small.prepareReader());
    const auto frames = readAll(small);
    EXPECT_NEAR(int(frames.size()), 21, 1);
    EXPECT_EQ(frames.at(0)->width, 120);
    EXPECT_EQ(frames.at(0)->height, 160);
    EXPECT_EQ(frames.at(0)->format, AV_PIX_FMT_GRAY8);
}

TEST(RawFrameReader, TellsAnErrorFromTheEnd) {
    std::shared_ptr<AVFrame> frame;
    bool cancelled = false;
    AVRawFrameReader reader(part("bars.mp4", 0, INT64_MAX), kPictures,
                            [&cancelled] { return cancelled; }, {});
    ASSERT_TRUE(reader.prepareReader());
    EXPECT_TRUE(reader.read(frame) && frame);
    // Frames may still come after this, but in the end read has to fail: a null frame would pass
    // the cancelled film off as finished.
    cancelled = true;
    while (reader.read(frame)) ASSERT_TRUE(frame);
    EXPECT_EQ(reader.errorCode(), AVERROR_EXIT);

    AVRawFrameReader missing(JobInput("missing.mp4"), kPictures, {}, {});
    EXPECT_FALSE(missing.prepareReader());

    const std::string damaged = temporaryFile("damaged.mp4");
    std::filesystem::copy(fixture("bars.mp4"), damaged);
    // Opened for reading as well, since writing alone would empty the file instead of replacing
    // 20'000 bytes in its middle.
    std::fstream file(damaged, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(std::streamoff(std::filesystem::file_size(damaged) / 2));
    file << std::string(20000, '\xff');
    file.close();
    AVRawFrameReader broken(JobInput(damaged), kPictures, {}, {});
    ASSERT_TRUE(broken.prepareReader());
    while (broken.read(frame)) ASSERT_TRUE(frame);
    EXPECT_LT(broken.errorCode(), 0);
}

TEST(VideoHandler, ChoosesWhatAJobCanBear) {
    struct Handler : VideoHandlerCommon {
        using VideoHandlerCommon::VideoHandlerCommon;
        std::vector<int> choose(int width, int height, float fps) {
            // Filled in by hand in place of probing, so that no film of each size is needed.
            input_.info.width = width, input_.info.height = height, input_.info.frameRate = fps;
            getReaderFormat();
            return {outWidth_, outHeight_, outFps_};
        }
    } handler{JobInput()};
    using Choice = std::vector<int>;
    EXPECT_EQ(handler.choose(640, 350, 24), Choice({640, 350, 30}));
    // Both sides are halved, and 59.94 is cut down to 59, not rounded to 60.
    EXPECT_EQ(handler.choose(3840, 2160, 59.94F), Choice({1920, 1080, 59}));
    // An upright picture keeps its height of 1920, so the size limit must turn with the picture;
    // only the rate drops.
    EXPECT_EQ(handler.choose(1080, 1920, 120), Choice({1080, 1920, 60}));
}
