#include <gtest/gtest.h>

#include <random>

#include "ClipPlayer.h"
#include "tests/support/MadeMedia.h"

using namespace duzevuzuve;

namespace {

constexpr int64_t kFrameUs = 40000;
constexpr int kFrames = 50;

class StickerSourceTest : public testing::TestWithParam<const char*> {
protected:
    // Numbered frames. Their size isn't that of the canvas, so that they are scaled on their way.
    const std::string path_ = makeMedia(
        GetParam(), "-i '" + fixture("bars.mp4") + "' -t 2 -vf scale=480:270:flags=neighbor " +
                        (std::string(GetParam()).ends_with("png") ? "-f apng" : ""));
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

    clip.seek(0);
    clip.seek(2500000);
    EXPECT_EQ(clip.numberAt(2500000), kFrames - 1);

    std::mt19937 random(1);
    for (int i = 0; i < 30; ++i) {
        const int64_t time = random() % 1700000;
        clip.seek(time);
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
    for (const int64_t start : {0, 300000, 7100000}) {
        clip.seek(start);
        for (int64_t time = start; time < start + 1300000; time += 20000) {
            const int64_t inPass = (time + 5555) % 590000;
            ASSERT_EQ(clip.numberAt(time), (410000 + inPass) / kFrameUs) << time;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(All, StickerSourceTest,
                         testing::Values("bars.gif", "bars.webp", "bars.png"),
                         [](const auto& info) { return std::string(info.param).substr(5); });

}  // namespace
