/*
 * Checks the matrices and coordinate conversions that place pictures on a canvas, with plain
 * arithmetic and no graphic. Most tests set aspects, turns or crops, build the matrix and look
 * where chosen points land. To check that nothing stays uncovered, they go the other way and map
 * canvas corners back through the inverse. The transformers rebuild their matrix in applyAffine,
 * so it has to run after the setters and before the matrix is read.
 */
#include <gtest/gtest.h>

#include "kestrom/graphics/AffineTransformer.h"
#include "kestrom/graphics/Camera.h"
#include "kestrom/graphics/CoordinateSpace.h"
#include "kestrom/graphics/VideoCutInfoCalculator.h"

namespace duzevuzuve {
namespace {

using Eigen::Matrix4f, Eigen::Vector2f, Eigen::Vector3f, Eigen::Vector4f;

constexpr float kWide = 16.f / 9.f;

// Maps a point of the z = 0 plane and divides by w, so that perspective matrices work too.
Vector2f place(const Matrix4f& m, float x, float y) {
    const Vector4f p = m * Vector4f(x, y, 0, 1);
    return p.head<2>() / p.w();
}

void expectNear(const Eigen::VectorXf& actual, const Eigen::VectorXf& expected) {
    // isApprox is relative to the vectors' lengths and fails for tiny errors around zero, hence
    // the absolute distance as a second chance.
    EXPECT_TRUE(actual.isApprox(expected, 1e-4f) || (actual - expected).norm() < 1e-4f)
        << actual.transpose() << " instead of " << expected.transpose();
}

TEST(CoordinateSpace, CornersAgree) {
    // SCS has its origin at the top left with y down, NCS runs from -1 to 1 with y up, and GCS
    // from 0 to 1 with y up. So 0.25 from the top in SCS is 0.75 in GCS.
    expectNear(SCSToNCS(Vector2f(0, 0)), Vector2f(-1, 1));
    expectNear(NCSToSCS(Vector3f(-1, 1, 5)), Vector3f(0, 0, 5));
    expectNear(NCSToGCS(Vector3f(-1, -1, 0)), Vector2f(0, 0));
    expectNear(SCSToGCS(Vector2f(0.25f, 0.25f)), Vector2f(0.25f, 0.75f));
}

TEST(VideoClipAffineTransformer, FitsSnapsOrCovers) {
    struct Case {
        const char* name;
        bool snap, always;
        float canvas, video;
        // Where the clip's top right corner lands; beyond 1 it lies outside the canvas.
        Vector2f corner;
        bool covers;
    };
    // A 16:9 clip fitted into a square keeps its width and gets the height 9 / 16 = 0.5625;
    // covering, it gets the width 16 / 9. Snapping covers at an aspect difference of 0.01 but no
    // longer at 0.02. On the wide canvas the upright clip has the width (9 / 16) / (16 / 9) =
    // 0.31640625.
    const Case cases[] = {
        {"fitted", false, false, 1.f, kWide, {1.f, 0.5625f}, false},
        {"always covering", false, true, 1.f, kWide, {kWide, 1.f}, true},
        {"snapped", true, false, 1.f, 1.01f, {1.01f, 1.f}, true},
        {"too far to snap", true, false, 1.f, 1.02f, {1.f, 1.f / 1.02f}, false},
        {"wide canvas", true, false, kWide, 1.f / kWide, {0.31640625f, 1.f}, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        VideoClipAffineTransformer clip(c.snap, c.always);
        clip.setCanvasAspect(c.canvas);
        clip.setVideoAspect(c.video);
        EXPECT_TRUE(clip.applyAffine());
        expectNear(place(clip.getMatrix(), 1, 1), c.corner);
        EXPECT_EQ(clip.coversCanvas(), c.covers);
    }
}

// However it is turned and wherever its anchor lies, an always covering clip stays drawable, and
// from its centre it leaves no part of the canvas free.
TEST(VideoClipAffineTransformer, CoversWhenTurned) {
    for (const float angle : {0.f, 30.f, 90.f, 135.f}) {
        for (const Vector2f& anchor : {Vector2f(0.5f, 0.5f), Vector2f(1, 0), Vector2f(0, 1)}) {
            SCOPED_TRACE(testing::Message() << angle << " about " << anchor.transpose());
            VideoClipAffineTransformer clip(false, true);
            clip.setVideoAnchor(anchor);
            clip.setVideoAspect(kWide);
            clip.setCanvasAspect(0.5625f);
            clip.setRotate({angle, 0, 0, -1}, false);
            clip.applyAffine();
            // An anchor on the clip's border must not lead to a division by zero or an endless
            // scale.
            ASSERT_TRUE(clip.getMatrix().allFinite());
            if (anchor != Vector2f(0.5f, 0.5f)) continue;
            // A canvas corner is covered if it lies within -1 to 1 in the clip's own coordinates.
            // The fourth corner is opposite (1, -1) and follows by symmetry about the centre.
            const Matrix4f toClip = clip.getMatrix().inverse();
            for (const Vector2f& corner : {Vector2f(-1, -1), Vector2f(1, -1), Vector2f(1, 1)}) {
                EXPECT_LE(place(toClip, corner.x(), corner.y()).cwiseAbs().maxCoeff(), 1.0001f);
            }
        }
    }
}

TEST(AffineTransformer, RebuildsOnRealChangesOnly) {
    VideoClipAffineTransformer clip(false, false);
    // Nothing has been set yet, so there is nothing to rebuild.
    EXPECT_FALSE(clip.applyAffine());
    // A change of one millionth counts as none.
    clip.setScale({1.000001f, 1.f});
    EXPECT_FALSE(clip.applyAffine());
    clip.setScale({2.f, 1.f});
    EXPECT_TRUE(clip.applyAffine());
    // A successful rebuild uses up the change, so the second call reports false.
    EXPECT_FALSE(clip.applyAffine());
}

TEST(StickerAffineTransformer, TurnsAndMovesInCanvasProportions) {
    StickerAffineTransformer sticker(0.5f, true);
    sticker.setCanvasAspect(2.f);
    sticker.setVideoAspect(1.f);
    sticker.setRotate({90, 0, 0, 1}, false);
    sticker.setTranslate({0.5f, 0.25f, 0.f});
    sticker.applyAffine();
    expectNear(place(sticker.getMatrix(), 0, 0), Vector2f(0.5f, 0.25f));
    // The square sticker reaches 0.5 in y but only 0.25 in x, as the canvas is twice as wide as
    // high. Turned by 90 degrees, its right side points up, 0.25 + 0.5 = 0.75, and its top points
    // left, 0.5 - 0.25 = 0.25. Turning after the stretch would distort it.
    expectNear(place(sticker.getMatrix(), 1, 0), Vector2f(0.5f, 0.75f));
    expectNear(place(sticker.getMatrix(), 0, 1), Vector2f(0.25f, 0.25f));
}

TEST(SubtitleAffineTransformer, IsAtLeastHalfALineHigh) {
    SubtitleAffineTransformer text;
    text.setLineCanvasHeightRatio(0.2f);
    // This count lies below the half line that is kept as a minimum. The width follows from the
    // height and the aspect: 0.2 * 3 = 0.6.
    text.setLineCount(0.2f);
    text.setVideoAspect(3.f);
    text.applyAffine();
    expectNear(text.getBoundingSize(), Vector2f(0.6f, 0.2f));
}

TEST(VideoCutInfoCalculator, ShowsTheCropRectangle) {
    VideoCutInfoCalculator cut;
    cut.setVideoAspect(kWide);
    EXPECT_FALSE(cut.isCutActive());
    cut.setViewPort({0.25f, 0.f}, {0.5f, 0.5f});  // the middle of the upper half
    EXPECT_TRUE(cut.isCutActive());
    // The crop is given from the top left with y down: x 0.25 to 0.75 becomes -0.5 to 0.5, and y 0
    // to 0.5 becomes 1 down to 0. Those corners must fill the whole output.
    expectNear(place(cut.getMatrix(), -0.5f, 0.f), Vector2f(-1, -1));
    expectNear(place(cut.getMatrix(), 0.5f, 1.f), Vector2f(1, 1));

    // The rectangle would reach 1.4, so its size is cut to the 0.1 left inside the frame.
    cut.setViewPort({0.9f, 0.9f}, {0.5f, 0.5f});
    expectNear(cut.getViewPortSize(), Vector2f(0.1f, 0.1f));

    cut.setViewPort({0, 0}, {1, 1});
    EXPECT_FALSE(cut.isCutActive());
    cut.setRotateXYZ({0, 0, 20});
    // A turned frame must be enlarged until the output's corners lie inside it. Two neighbouring
    // corners are enough, since the other two are opposite them.
    const Matrix4f toFrame = cut.getMatrix().inverse();
    for (const Vector2f& corner : {Vector2f(-1, -1), Vector2f(1, -1)}) {
        EXPECT_LE(place(toFrame, corner.x(), corner.y()).cwiseAbs().maxCoeff(), 1.0001f);
    }
}

TEST(Camera, MatricesFollowTheirConvention) {
    expectNear(place(Camera::ortho(0, 640, 0, 360), 640, 360), Vector2f(1, 1));
    // A positive angle about z turns the x axis towards -y, clockwise with y up.
    expectNear(Camera::RotateEuler(0, 0, 90).col(0), Vector4f(0, -1, 0, 0));
    const Vector3f eye(1, 2, 3);
    const Vector4f center = Camera::lookAt(eye, {1, 2, 0}, {0, 1, 0}) * Vector4f(1, 2, 0, 1);
    // The camera looks along -z, so a point 3 ahead gets z = -3.
    expectNear(center, Vector4f(0, 0, -3, 1));
    const Vector4f far = Camera::perspective(1.f, 1.f, 1.f, 9.f) * Vector4f(0, 0, -9, 1);
    EXPECT_NEAR(far.z() / far.w(), 1.f, 1e-5f);
}

}  // namespace
}  // namespace duzevuzuve
