// The README's command lines for the session example and the contact sheet, and what they write.

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>
#include <tuple>

#include "kestrom/app/KestromEnvironment.h"
#include "kestrom/app/UxEffectManagers.h"
#include "tests/lumbrey/Pictures.h"
#include "tests/support/FileContent.h"
#include "tests/support/HeardSound.h"
#include "tests/support/MediaFile.h"

namespace {

// A script of the repository, in the folder of temporary files.
int run(const std::string& script, const std::string& arguments) {
    const std::string command =
        "cd '" + temporaryFile("") + "' && '" + reference("../../" + script) + "' " + arguments;
    return std::system(command.c_str());
}

// How many pixels of a frame's rectangle have one of the colours of colorAt().
int count(const std::string& frame, char color, int left, int top, int right, int bottom) {
    int found = 0;
    for (int y = top; y < bottom; ++y)
        for (int x = left; x < right; ++x) found += colorAt(frame, x, y) == color;
    return found;
}

}  // namespace

TEST(Examples, TheSessionMakesItsFilm) {
    ASSERT_EQ(run("run", "--session"), 0);
    const std::string film = temporaryFile("session.mp4");
    const double seconds = MediaFile(film).seconds(AVMEDIA_TYPE_VIDEO);
    ASSERT_NEAR(seconds, 7.9, 0.1);
    const std::vector<std::string> frames = readFrames(film);
    const auto frameAt = [&](double time) {
        return frames.at(size_t(frames.size() * time / seconds));
    };

    // The transition: a coral and a gold ribbon cross the sky, which is dark at dusk and cyan by
    // day. The next clip is behind them, the one that leaves ahead.
    for (const auto& [time, behind, ahead] : {std::tuple{2.6, 'c', 'k'}, {5.8, 'k', 'c'}}) {
        const std::string frame = frameAt(time);
        EXPECT_EQ(colorAt(frame, 10, 5), behind) << time;
        EXPECT_GT(count(frame, 'r', 0, 5, 160, 6), 15) << time;
        EXPECT_GT(count(frame, 'y', 0, 5, 160, 6), 10) << time;
        EXPECT_EQ(colorAt(frame, 150, 5), ahead) << time;
    }

    // The theme: its border all the time, its header and its tail.
    for (const double time : {1., 4., 7.})
        EXPECT_EQ(count(frameAt(time), 'w', 0, 88, 160, 90), 160 * 2) << time;
    const auto title = [&](double time) { return count(frameAt(time), 'w', 30, 16, 130, 32); };
    EXPECT_EQ(title(0), 0);
    EXPECT_GT(title(1), 100);
    EXPECT_GT(title(7.2), 50);

    // The animated text: its words come from left to right.
    const auto words = [&](double time, int left) {
        return count(frameAt(time), 'w', left, 68, left + 20, 76);
    };
    EXPECT_EQ(words(3.1, 15), 0);
    EXPECT_GT(words(3.3, 15), 20);
    EXPECT_EQ(words(3.3, 48), 0);
    EXPECT_GT(words(4.5, 48), 20);

    const auto sun = [&](double time) { return count(frameAt(time), 'y', 124, 18, 132, 26); };
    EXPECT_EQ(sun(1), 0);
    EXPECT_EQ(sun(4.5), 8 * 8);

    // The music begins at 220 Hz; the first clip's own 440 Hz are switched off.
    const auto blocks = MediaFile(film).decode(AVMEDIA_TYPE_AUDIO);
    const AVFrame& block = *blocks.at(5);
    const auto level = [&](double hertz) {
        return toneLevel(reinterpret_cast<const float*>(block.data[0]), block.nb_samples, hertz,
                         block.sample_rate);
    };
    EXPECT_GT(level(220), 0.1);
    EXPECT_LT(level(440), level(220) / 10);
}

TEST(Examples, TheContactSheetShowsEveryLook) {
    ASSERT_EQ(run("examples/contact-sheet", "'" + fixture("still.jpg") + "' looks.png"), 0);
    KestromEnvironment::initEnv();
    const size_t looks = UxVideoEffectManager::getLookNames().size();

    // Each tile above its name, as 4 x 4 pixels.
    const std::string tiles = contentOf(makeMedia(
        "tiles.rgb", "-i '" + temporaryFile("looks.png") + "' -f rawvideo -pix_fmt rgb24 -vf " +
                         "pad=iw+6:ih+6,untile=8x" + std::to_string((looks + 7) / 8) +
                         ",crop=480:100:0:0,scale=4:4 -vsync passthrough"));
    constexpr size_t kTile = 4 * 4 * 3;
    ASSERT_GE(tiles.size(), looks * kTile);
    std::set<std::string> different;
    for (size_t i = 0; i < looks; ++i) different.insert(tiles.substr(i * kTile, kTile));
    EXPECT_GT(different.size(), looks * 3 / 4);  // some change only the middle, or only move it
}
