/*
 * Plays animated pictures as a clip and checks by the number in the picture which frame is shown
 * at a time: in order, after seeks, past the end, in a loop and with damaged frames. The files are
 * made from one video, so a frame's number follows from its time by division. The damaged GIFs are
 * made the same way and then patched in place.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <numeric>
#include <random>

#include "ClipPlayer.h"
#include "tests/support/FileContent.h"
#include "tests/support/MadeMedia.h"

using namespace duzevuzuve;

namespace {

constexpr int64_t kFrameUs = 40000;
constexpr int kFrames = 50;

// The stem of the parameter names the format to write, while its extension may claim another:
// webp.gif holds a WebP.
class StickerSourceTest : public testing::TestWithParam<const char*> {
protected:
    // Numbered frames. Their size isn't that of the canvas, so that they are scaled on their way.
    const std::string path_ = makeMedia(
        GetParam(), "-i '" + fixture("bars.mp4") + "' -t 2 -vf scale=480:270:flags=neighbor -f " +
                        std::filesystem::path(GetParam()).stem().string());
};

TEST_P(StickerSourceTest, ShowsEachFrameAtItsTime) {
    ClipPlayer clip(path_);
    clip.manager->changeCanvasSize({320, 180});
    const SourceRawAttribute raw = clip.source.getRawAttribute();
    EXPECT_EQ(raw.duration, kFrames * kFrameUs);
    EXPECT_EQ(raw.video.size, (KGL::Extent2D{480, 270}));
    for (int frame = 0; frame < kFrames; ++frame) ASSERT_EQ(clip.numberAt(frame * kFrameUs), frame);
    EXPECT_EQ(clip.numberAt(3000000), kFrames - 1);
    EXPECT_EQ(clip.target->status, MediaRenderStatus::kEndOfStream);

    // The second seek comes before a frame was asked for and lands behind the end at 2000000.
    clip.seek(0);
    clip.seek(2500000);
    EXPECT_EQ(clip.numberAt(2500000), kFrames - 1);

    std::mt19937 random(1);
    for (int i = 0; i < 30; ++i) {
        const int64_t time = random() % 1700000;
        clip.seek(time);
        // A frame is due 5555 us before its time: 34444 still gives 0, but 34445 gives 1. The
        // latest time asked for is 1879999, inside the clip.
        for (int64_t later = 0; later < 200000; later += 20000)
            ASSERT_EQ(clip.numberAt(time + later), (time + later + 5555) / kFrameUs) << time;
    }
}

TEST_P(StickerSourceTest, RepeatsItsTrimmedPart) {
    ClipPlayer clip(path_);
    clip.source.changeSettings([](auto& settings) {
        settings.setTrimPoint(410000, 1000000);
        settings.loop = true;
    });
    EXPECT_EQ(clip.source.getRealDuration(), 590000);
    // The last start lies 20000 into the thirteenth pass, as 12 * 590000 = 7080000. From each
    // start, 1300000 leads over at least two ends of the trimmed part.
    for (const int64_t start : {0, 300000, 7100000}) {
        clip.seek(start);
        for (int64_t time = start; time < start + 1300000; time += 20000) {
            // At 600000 this is 605555 % 590000 = 15555, so frame 425555 / 40000 = 10 is expected.
            const int64_t inPass = (time + 5555) % 590000;
            ASSERT_EQ(clip.numberAt(time), (410000 + inPass) / kFrameUs) << time;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(All, StickerSourceTest,
                         // Web sites serve the others under the names of GIFs, too.
                         testing::Values("gif.gif", "webp.webp", "apng.png", "webp.gif",
                                         "apng.gif"),
                         [](const auto& info) {
                             std::string name = info.param;
                             std::ranges::replace(name, '.', '_');
                             return name;
                         });

// Each frame of these GIFs fills the canvas. The one at that place gets a code that can't be.
std::string makeDamagedGif(const std::vector<int>& damaged) {
    // Without its flags the GIF writer stores whole frames instead of changed parts, so the loss
    // of one doesn't spoil the next.
    const std::string path =
        makeMedia("damaged.gif", "-i '" + fixture("bars.mp4") +
                                     "' -t 2 -vf scale=480:270:flags=neighbor -gifflags 0");
    std::string file = contentOf(path);
    const std::string control("\x21\xF9\x04", 3);
    size_t at = 0;
    for (int frame = 0; (at = file.find(control, at)) != file.npos; ++frame, ++at) {
        constexpr int kCodeSize = 8 + 10;  // behind the extension and the frame's description
        if (std::ranges::count(damaged, frame)) file[at + kCodeSize] = 15;
    }
    writeFile(path, file);
    return path;
}

TEST(DamagedSticker, GoesOnWithItsNextFrame) {
    ClipPlayer clip(makeDamagedGif({0, 20, 21, 49}));
    clip.source.changeSettings([](auto& settings) { settings.loop = true; });
    // A damaged frame leaves the one before it standing: 19 stays for 20 and 21. Frame 0 gives way
    // to frame 1, in the second pass too, where 48 was shown before it.
    for (const int pass : {0, 50}) {
        clip.seek(pass * kFrameUs);
        for (const auto& [frame, shown] :
             {std::pair{0, 1}, {1, 1}, {19, 19}, {20, 19}, {21, 19}, {22, 22}, {49, 48}})
            EXPECT_EQ(clip.numberAt((pass + frame) * kFrameUs), shown) << pass << ' ' << frame;
    }
    clip.seek(21 * kFrameUs);
    EXPECT_EQ(clip.numberAt(21 * kFrameUs), 19);

    std::vector<int> all(kFrames);
    std::iota(all.begin(), all.end(), 0);
    ClipPlayer nothing(makeDamagedGif(all));
    nothing.source.changeSettings([](auto& settings) { settings.loop = true; });
    // Though it loops, a clip without a single good frame has to end instead of searching on.
    EXPECT_EQ(nothing.numberAt(0), -1);
    EXPECT_EQ(nothing.target->status, MediaRenderStatus::kEndOfStream);
}

}  // namespace
