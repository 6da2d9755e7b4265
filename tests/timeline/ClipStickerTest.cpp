/*
 * Plays clips as stickers on a timeline and judges them by rendered pixels and mixed sound. A test
 * adds stickers, sets their in and out points, then renders or mixes at chosen times and compares
 * the result with what the test media hold there. "bars.mp4" carries its frame number in the
 * picture as ten bars, so the number read back tells which moment of the media was drawn. Times
 * are reached both by seeking and by drawing on, and both have to give the same pictures.
 */
#include <gtest/gtest.h>

#include "kestrom/effects/VideoSticker.h"
#include "kestrom/timeline/VideoClipSticker.h"
#include "tests/support/MadeMedia.h"
#include "tests/timeline/FrameRenderer.h"
#include "tests/timeline/TimelineSound.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;
// Times are in microseconds, so this is one frame at 25 fps: 500000 / kFrameUs is frame 12.
constexpr int64_t kFrameUs = 40000;

// The number that a frame of "bars.mp4" carries, where it fills that part of the picture.
int numberIn(const Picture& picture, int left, int width) {
    int number = 0;
    for (int bit = 0; bit < 10; ++bit) {
        // The middle of each bar, away from blurred edges: a width of 320 gives 16, 48 and so on
        // up to 304. The leftmost bar is the lowest bit.
        const int x = left + (2 * bit + 1) * width / 20;
        if (picture.at(x, picture.height / 2)[0] > 125) number |= 1 << bit;
    }
    return number;
}

// Stickers as large as the frame over a black film of 10 s.
class ClipStickerTest : public TimelineSound {
protected:
    void SetUp() override {
        // Has to come before add(), which asks for the sticker by this name.
        StickerFactory::add<VideoClipSticker>("vclipsticker");
        timeline->insertVideoTrack(-1, kVideoTrackMain)->setTimelineOutPoint(10 * kSecond);
    }

    std::shared_ptr<VideoClipSticker> add(const std::string& path, int group = 0) {
        auto effect = timeline->getStickerMgr()->appendEffect(group, "vclipsticker");
        auto sticker = std::dynamic_pointer_cast<VideoClipSticker>(effect);
        sticker->setFloatVal("vchratio", 1);
        sticker->setFilePath(path);
        return sticker;
    }
    void loop(VideoClipSticker& sticker) {
        sticker.changeSettings([](auto& settings) { settings.loop = true; });
    }

    FrameRenderer renderer_{timeline, 320, 180};
};

TEST_F(ClipStickerTest, PlaysInItsOwnTime) {
    const std::string gif = makeMedia("bars.gif", "-i '" + fixture("bars.mp4") + "' -t 2");
    for (const std::string& path : {gif, fixture("bars.mp4")}) {
        const auto sticker = add(path);
        sticker->setInOutPoint(kSecond, 7 * kSecond, true);
        loop(*sticker);
        const int64_t length = sticker->getMediaSource().getRealDuration();
        // The first run ends before the in point, the third crosses the out point, and the last
        // one goes back in time.
        for (const int64_t start : {0, 1500000, 6800000, 2900000}) {
            for (int64_t t = start; t < start + 500000; t += 20000) {
                const Picture frame = t == start ? renderer_.seekTo(t) : renderer_.draw(t);
                const bool shown = t >= kSecond && t < 7 * kSecond;
                // For example, t = 1500000 gives 505555 / 40000 = 12. With a length of 2 s, t =
                // 3000000 has wrapped round to 5555, which is frame 0.
                const int64_t inMedia = (t - kSecond + 5555) % length;
                ASSERT_EQ(numberIn(frame, 0, 320), shown ? inMedia / kFrameUs : 0) << t;
            }
        }
        sticker->setEnable(false);
        EXPECT_EQ(numberIn(renderer_.seekTo(2900000), 0, 320), 0);
        sticker->setEnable(true);
        // Drawn without a seek: enabling alone has to bring back the right picture, frame 47 for a
        // length of 2 s.
        EXPECT_EQ(numberIn(renderer_.draw(2900000), 0, 320), 1900000 % length / kFrameUs);
        sticker->removeFromOwner();
    }
}

TEST_F(ClipStickerTest, StacksByZThenClipsThenGroups) {
    const auto clip =
        timeline->insertVideoTrack(-1, kVideoTrackPIP)->insertClip(fixture("blue.mp4"), -1, 0, -1);
    const auto place = clip->QueryVideoClip()->getBindEffect("vnorm");
    place->setFloatVal("vchratio", 1);
    const auto red = add(fixture("red.mp4"), 5), lime = add(fixture("lime.mp4"), 2);
    const auto top = [&] {
        const Picture frame = renderer_.seekTo(kSecond);
        const uint8_t* pixel = frame.at(160, 20);
        return pixel[0] > 200 ? "red" : pixel[1] > 200 ? "lime" : pixel[2] > 200 ? "blue" : "none";
    };
    // No z has been set yet: both stickers lie over the clip, and group 5 over group 2.
    EXPECT_STREQ(top(), "red");
    red->setZValue(-1);
    EXPECT_STREQ(top(), "lime");
    lime->setEnable(false);
    EXPECT_STREQ(top(), "blue");
    place->setZValue(-2);
    EXPECT_STREQ(top(), "red");
}

TEST_F(ClipStickerTest, SoundsInItsPlace) {
    const auto sticker = add(fixture("ticks.wav"));  // on each half second
    sticker->setInOutPoint(3300000, 5 * kSecond, true);
    timeline->getStreamingStates()->setStatus(kStreamingCompiling);
    for (const int64_t start : {0, 4100000}) {
        mixFrom(start);
        const double from = double(start) / kSecond;
        // The sticker starts at 3.3 s, so the ticks at 0.5 s and 1.5 s of the sound fall at 3.8 s
        // and 4.8 s.
        for (const double beep : {3.82, 4.82}) {
            // peakAt counts from the start of the mix: from 4.1 s on, the beep at 4.82 s is looked
            // for at 0.72 s.
            if (beep < from) continue;
            EXPECT_GT(peakAt(beep - from), 0.3) << start;
        }
        // The last of these would hit the next tick, but the out point at 5 s has cut it off.
        for (const double pause : {3.32, 3.7, 4.32, 5.82}) {
            if (pause < from) continue;
            EXPECT_LT(peakAt(pause - from), 0.01) << start;
        }
    }
    sticker->setEnable(false);
    mixFrom(0);
    EXPECT_LT(peakAt(3.82), 0.01);
}

TEST_F(ClipStickerTest, ExchangesItsMediaWithAClipWhileBothPlay) {
    const auto track = timeline->getVideoTrackByIndex(0);
    const auto clip = track->insertClip(fixture("bars.mp4"), -1, 5 * kSecond, 15 * kSecond);
    const auto sticker = add(fixture("red.mp4"));
    sticker->setFloatVal("vchratio", 0.5);
    sticker->setInOutPoint(kSecond, 9 * kSecond, true);
    renderer_.seekTo(1500000);
    const Picture before = renderer_.draw(1900000);
    EXPECT_GT(before.at(160, 50)[0], 200);
    // The sticker hides the middle half of the picture, so just the last bar, at x = 304, is
    // compared. Frame 6900000 / 40000 = 172 leaves that bit at 0.
    EXPECT_EQ(numberIn(before, 0, 320) >> 9, (1900000 + 5 * kSecond) / kFrameUs >> 9);

    clip->QueryVideoClip()->swapMediaSource(*sticker);
    EXPECT_EQ(clip->getMediaSource().getSrcPath(), fixture("red.mp4"));
    renderer_.draw(1940000);  // still with the pictures that were there
    for (int64_t t = 1980000; t < 2500000; t += kFrameUs) {
        const Picture frame = renderer_.draw(t);
        // The clip's trim of 5 s came along with its media, while the sticker keeps its own in
        // point of 1 s: t = 1980000 expects 5985555 / 40000 = 149.
        ASSERT_EQ(numberIn(frame, 80, 160), (t - kSecond + 5 * kSecond + 5555) / kFrameUs) << t;
    }
}

}  // namespace
}  // namespace duzevuzuve
