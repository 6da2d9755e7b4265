/*
 * Checks the reversal of a clip by the frames an export really shows. The frames of bars.mp4 carry
 * their number as ten bars, which are read back from the pixels and compared as a list. The
 * fixture puts three seconds of that film on the main track; reverse() runs the job while pumping
 * the main queue, and shown() exports the film and reads its numbers. After a reversal,
 * restoreReverseVideoClip switches between both directions without a new job.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <numeric>

#include "lumbrey/clip/JqPlayerClip.h"
#include "tests/lumbrey/Film.h"
#include "tests/support/MadeMedia.h"

namespace {

namespace fs = std::filesystem;
using Numbers = std::vector<int>;

// Those of frames drawn in bars, as in bars.mp4: the lowest bit first, from left to right.
Numbers numbersIn(const std::string& path) {
    constexpr size_t kWidth = 320, kHeight = 180, kBits = 10;
    // The pictures come through a pipe, one grey byte a pixel. Input from /dev/null keeps ffmpeg
    // from reading what is meant for the test.
    const std::string command =
        tool("ffmpeg") + " -v error -i " + path + " -f rawvideo -pix_fmt gray - </dev/null";
    const std::unique_ptr<FILE, int (*)(FILE*)> frames(popen(command.c_str(), "r"), pclose);
    std::string frame(kWidth * kHeight, 0);
    Numbers numbers;
    // Asks for one item of a whole frame's size, so a partial frame ends the loop instead of being
    // counted.
    while (fread(frame.data(), frame.size(), 1, frames.get()) == 1) {
        int number = 0;
        // Looks at the middle of each bar, in the middle row. Bars are 32 pixels wide, so bit 0 is
        // read at x = 16 and bit 1 at x = 48. Bars 1 and 3 alone lit, counted from 0, give 2 + 8 =
        // 10.
        for (size_t bit = 0; bit < kBits; ++bit)
            if (uint8_t(frame[kHeight / 2 * kWidth + (2 * bit + 1) * kWidth / (2 * kBits)]) > 125)
                number |= 1 << bit;
        numbers.push_back(number);
    }
    return numbers;
}

struct ReversalTest : testing::Test {
    ReversalTest() {
        fs::remove_all(folder);
        fs::create_directories(folder);
        film->framerate = 25;
        clip->mediaType = JqMediaType::kVideo;
        clip->setClipFilePath(fixture("bars.mp4"));
        // The times are microseconds: 2 s to 5 s at 25 frames a second are the 75 frames from 50
        // to 124.
        clip->setVideoClip(film->main->appendClip(clip->clipFilePath(), 2'000'000, 5'000'000));
        std::iota(forwards.begin(), forwards.end(), 50);
        backwards = {forwards.rbegin(), forwards.rend()};
    }

    Numbers shown() {
        film->write(folder + "film.mp4");
        return numbersIn(folder + "film.mp4");
    }

    // The statuses up to the last one.
    std::vector<int> reverse() {
        std::vector<int> heard;
        // Progress repeats a status many times, so only changes are kept.
        clip->reverseVideoClipWithOutputStr(folder + "back.mp4", [&](int status, double) {
            if (heard.empty() || heard.back() != status) heard.push_back(status);
        });
        clip->startReverseVideoClip();
        const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        // Reports arrive while the queue is pumped, so sleeping here instead would wait in vain. A
        // failure is 4 and ends the wait too; the limit ends it if nothing comes.
        while ((heard.empty() || heard.back() < JqPlayerClip::kFinished) &&
               std::chrono::steady_clock::now() < limit)
            platform::MainQueue::pump(std::chrono::milliseconds(5));
        return heard;
    }

    const std::string folder = temporaryFile("reversal/");
    const std::shared_ptr<Film> film = Film::create();
    const std::shared_ptr<JqPlayerClip> clip = JqPlayerClip::create();
    Numbers forwards = Numbers(75), backwards;
};

TEST_F(ReversalTest, ShowsTheSamePartInBothDirections) {
    EXPECT_EQ(shown(), forwards);
    EXPECT_EQ(reverse(), (std::vector<int>{1, 2, 3}));
    EXPECT_EQ(shown(), backwards);
    // The second round shows that switching back and forth doesn't shift the trimmed part.
    for (int i = 0; i < 2; ++i) {
        clip->restoreReverseVideoClip();
        EXPECT_EQ(clip->clipTrimin(), 2);
        EXPECT_EQ(clip->clipTrimout(), 5);
        EXPECT_EQ(shown(), forwards);
        clip->restoreReverseVideoClip();
        EXPECT_EQ(shown(), backwards);
    }
}

// The sound begins a second before the pictures, and lasts a second longer.
TEST_F(ReversalTest, LastsAsLongInBothDirections) {
    // The pictures run from 1 s to 3 s, 50 frames at 25 a second, under 4 s of sound. The part
    // from 0.6 s to 3.4 s thus reaches beyond them at both ends and still has to last 2.8 s, which
    // is 70 frames. What is shown at the ends is taken from the export, not assumed.
    clip->setClipFilePath(
        makeMedia("long_sound.mp4", "-f lavfi -i sine=d=4 -itsoffset 1 -i " + fixture("bars.mp4") +
                                        " -map 0 -map 1:v -frames:v 50 -c:v copy"));
    clip->setClipTrimin(0.6);
    clip->setClipTrimout(3.4);
    forwards = shown();
    backwards = {forwards.rbegin(), forwards.rend()};
    EXPECT_EQ(forwards.size(), 70);
    EXPECT_EQ(reverse().back(), 3);
    EXPECT_EQ(shown(), backwards);
    clip->restoreReverseVideoClip();
    EXPECT_EQ(shown(), forwards);
}

// The matte is the film itself: out of step, it would hide parts of the numbers.
TEST_F(ReversalTest, TurnsTheMatteWithTheClip) {
    // A copy, because the reversed matte is written beside the matte.
    fs::copy(fixture("bars.mp4"), folder + "matte.mp4");
    clip->mattingVideoWithPath(folder + "matte.mp4", 0, 20);
    EXPECT_EQ(shown(), forwards);
    EXPECT_EQ(reverse().back(), 3);
    EXPECT_TRUE(fs::exists(folder + "matte_reverse.mp4"));
    EXPECT_EQ(shown(), backwards);
    clip->restoreReverseVideoClip();
    EXPECT_EQ(shown(), forwards);
}

TEST_F(ReversalTest, LeavesTheClipAloneWhenItFailsOrIsCancelled) {
    const std::string before = lumbrey::archive(*clip);
    clip->restoreReverseVideoClip();  // was never reversed
    EXPECT_EQ(lumbrey::archive(*clip), before);

    std::vector<int> heard;
    clip->reverseVideoClipWithOutputStr(folder + "back.mp4",
                                        [&](int status, double) { heard.push_back(status); });
    clip->startReverseVideoClip();
    // Cancelled before the queue is pumped, so the job has had no chance to report its end. Only
    // the start (1) and the cancelling (0) may be heard, even after pumping.
    clip->cancelReverseVideoClip();
    platform::MainQueue::pump(std::chrono::milliseconds(50));
    EXPECT_EQ(heard, (std::vector<int>{1, 0}));
    EXPECT_EQ(lumbrey::archive(*clip), before);

    // A picture under a film's name makes the matte fail, and with it the whole reversal, although
    // the clip's own film could be read.
    fs::copy(fixture("still.jpg"), folder + "matte.mp4");  // no film
    clip->mattingPath = folder + "matte.mp4";
    EXPECT_EQ(reverse().back(), 4);
    // The path was set by this test and is part of the archive, so it is taken back before
    // comparing.
    clip->mattingPath = "";
    EXPECT_EQ(lumbrey::archive(*clip), before);
}

}  // namespace
