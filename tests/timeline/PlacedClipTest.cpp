/*
 * Compares the placing of a clip on its canvas, and what fills the rest of it, with pictures that
 * ffmpeg makes of the same fixtures. Each test inserts one clip, changes the properties of its
 * "vnorm" effect through place_, draws one frame and measures chosen parts of it. insert() has to
 * come first, since renderer_ and place_ are null until then.
 */
#include <gtest/gtest.h>

#include "kestrom/effects/PictureEffects.h"
#include "kestrom/graphics/MaskShapeAttribute.h"
#include "kestrom/timeline/VideoMainTrack.h"
#include "tests/timeline/FrameRenderer.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kSecond = 1000000;

// One clip on an upright canvas as wide as the clip and twice as high as wide, so that nothing is
// scaled.
class PlacedClipTest : public testing::Test {
protected:
    void insert(const std::string& name, int width) {
        // A 320 by 240 clip gets a canvas of 320 by 640 and lies in rows 200 to 439; an upright
        // one of 240 by 320 gets 240 by 480 and lies in rows 80 to 399.
        renderer_ = std::make_unique<FrameRenderer>(timeline_, width, 2 * width);
        track_->insertClip(fixture(name), -1, 0, 2 * kSecond);
        place_ = track_->getClipByIndex(0)->QueryVideoClip()->getBindEffect("vnorm");
    }

    // The mean difference between a part of the frame and a reference, without its outline.
    static double differenceAt(const Picture& frame, int left, int top, const Picture& reference) {
        // Edges may be blended with what lies behind them, so three pixels on each side don't
        // count. The reference must be larger than six pixels both ways, or nothing is counted and
        // the result is no number. It also has to fit into the frame at the given place, as
        // nothing checks that.
        constexpr int kOutline = 3;
        double sum = 0;
        int count = 0;
        for (int y = kOutline; y < reference.height - kOutline; ++y) {
            for (int x = kOutline; x < reference.width - kOutline; ++x) {
                for (int c = 0; c < 3; ++c, ++count) {
                    sum += std::abs(frame.at(left + x, top + y)[c] - reference.at(x, y)[c]);
                }
            }
        }
        return sum / count;
    }

    static Picture top(const Picture& picture, int rows) {
        const auto begin = picture.rgba.begin();
        // Rows are packed without padding, so the first 190 rows of a picture 320 wide are its
        // first 243200 bytes. There must be at least that many rows.
        return {picture.width, rows, {begin, begin + ptrdiff_t(picture.width) * rows * 4}};
    }

    static Picture reference(const std::string& name, int frame, int width, int height,
                             const std::string& filters = "null") {
        return referenceFrames(name, frame, 1, width, height, filters).at(0);
    }

    std::shared_ptr<Timeline> timeline_ = Timeline::CreateTimeline(nullptr);
    std::shared_ptr<VideoTrack> track_ = timeline_->insertVideoTrack(-1, kVideoTrackMain);
    std::unique_ptr<FrameRenderer> renderer_;
    std::shared_ptr<VideoEffect> place_;
};

TEST_F(PlacedClipTest, LiesInTheMiddleOfItsBlurredCopy) {
    insert("numbers.mp4", 320);
    place_->setIntVal("bgblurlevel", 2);
    // Frame 30 of a 30 fps video begins at one second; a millisecond more keeps clear of the
    // boundary to frame 29.
    const Picture frame = renderer_->seekTo(kSecond + 1000);
    EXPECT_LT(differenceAt(frame, 0, 200, reference("numbers.mp4", 30, 320, 240)), 4);

    // The middle 120 by 240 pixels have the shape of the canvas and are enlarged to fill it. Only
    // the top 190 rows are compared, because the sharp clip begins at row 200.
    const Picture blurred = reference("numbers.mp4", 30, 320, 640, "crop=120:240,gblur=sigma=2");
    EXPECT_LT(differenceAt(frame, 0, 0, top(blurred, 190)), 12);
}

TEST_F(PlacedClipTest, StandsUprightBetweenColouredBorders) {
    insert("rotated.mp4", 240);
    place_->setIntVal("bgmode", 1);
    place_->setVec4Val("bgcolor", {1, 0, 0, 1});
    const Picture frame = renderer_->seekTo(kSecond + 1000);
    EXPECT_LT(differenceAt(frame, 0, 80, reference("rotated.mp4", 30, 240, 320)), 4);
    // Two rows above the clip and two below it, each the outermost one and one close to the clip's
    // edge.
    for (const int y : {0, 76, 403, 479}) {
        EXPECT_EQ(frame.at(60, y)[0], 255) << y;
        EXPECT_EQ(frame.at(60, y)[1], 0) << y;
    }
}

TEST_F(PlacedClipTest, LiesOverAPicture) {
    insert("numbers.mp4", 320);
    place_->setStringVal("bgpic", fixture("still.png"));
    place_->setIntVal("bgmode", 2);
    const Picture frame = renderer_->seekTo(kSecond + 1000);
    const Picture still = reference("still.png", 0, 320, 640, "crop=120:240");
    EXPECT_LT(differenceAt(frame, 0, 0, top(still, 190)), 6);
}

TEST_F(PlacedClipTest, TurnsWithItsKeyFrames) {
    insert("numbers.mp4", 320);
    place_->setVec4Val("rotate", {0, 0, 0, -1}, 0);
    // Just after the middle of the two seconds the angle is 180 * 1.001 / 2, about 90.1 degrees.
    // The turned clip is 240 by 320, so its corner lies at (320 - 240) / 2 = 40 and (640 - 320) /
    // 2 = 160.
    place_->setVec4Val("rotate", {180, 0, 0, -1}, 2 * kSecond);
    const Picture turned = renderer_->seekTo(kSecond + 1000);
    const Picture expected = reference("numbers.mp4", 30, 240, 320, "transpose=clock");
    EXPECT_LT(differenceAt(turned, 40, 160, expected), 4);
}

// A paused preview shows it where the user can take hold of it.
TEST_F(PlacedClipTest, StandsStillInTheEditMode) {
    registerPictureEffects();
    insert("numbers.mp4", 320);
    const auto effects = track_->getClipByIndex(0)->QueryVideoClip()->getVideoEffectMgr(true);
    const auto mask = effects->appendEffect(0, "maskshape");
    mask->setIntVal("maskshape", int(MaskShape::circle));
    mask->setVec2Val("maskscale", {3, 3});
    place_->setVec3Val("position", {0, 0.2F, 0});
    place_->setVec2Val("scale", {1, 1});
    place_->setVec4Val("rotate", {0, 0, 0, -1});
    StreamingStates& states = *timeline_->getStreamingStates();
    states.setSubtitleEditMode(true);
    // The status and the playing flag have to be set before the seek, because the frame is drawn
    // according to them.
    const auto shown = [&](StreamingStatus status, bool playing) {
        states.setStatus(status);
        states.setPlaying(playing);
        return renderer_->seekTo(kSecond + 1000);
    };
    const Picture plain = shown(kStreamingPreview, false);

    // Each step adds one key frame that differs from the value set above without a time. They add
    // up: the second step is drawn with the first one's key frame still there.
    const std::function<void()> keyFrames[] = {
        [&] {
            mask->setVec2Val("maskscale", {1, 1}, 0);
        },
        [&] {
            place_->setVec3Val("position", {0, -0.5F, 0}, 0);
        },
        [&] {
            place_->setVec2Val("scale", {2, 2}, 0);
        },
        [&] {
            place_->setVec4Val("rotate", {90, 0, 0, -1}, 0);
        },
    };
    Picture before = plain;
    for (const auto& add : keyFrames) {
        SCOPED_TRACE(&add - keyFrames);
        add();
        // Paused in the edit mode, the preview keeps showing the values without key frames.
        // Playing and exporting follow the key frames, and both have to agree.
        EXPECT_LT(shown(kStreamingPreview, false).differenceTo(plain), 0.1);
        const Picture played = shown(kStreamingPreview, true);
        // Compared with the last played picture and not with the plain one, so that each key frame
        // must show an effect of its own.
        EXPECT_GT(played.differenceTo(before), 1);
        EXPECT_LT(shown(kStreamingCompiling, false).differenceTo(played), 0.5);
        before = played;
    }
}

}  // namespace
}  // namespace duzevuzuve
