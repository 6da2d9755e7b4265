/*
 * Checks the scale that lays a video out on a canvas, and that points mapped between screen and
 * clip return to where they were.
 */
#include "kestrom/host/VideoLayoutAssistant.h"

#include <gtest/gtest.h>

#include "kestrom/host/LayoutScale.h"

namespace duzevuzuve {
namespace {

using Eigen::Vector3f;

constexpr float kWide = 16.f / 9.f;

void expectNear(const Vector3f& actual, const Vector3f& expected) {
    EXPECT_LT((actual - expected).norm(), 1e-4f)
        << actual.transpose() << " instead of " << expected.transpose();
}

TEST(VideoLayoutAssistant, ScalesToFitOrCover) {
    // Mode 1 covers: a 16:9 video as wide as a square canvas is 0.5625 high and has to grow by
    // 16/9. Mode 0 fits: turned by 90 degrees on a 16:9 canvas, it has to shrink to 0.5625.
    const struct {
        int mode;
        float canvas, video, rotation, scale;
    } cases[] = {
        {1, 1.f, kWide, 0, kWide}, {1, kWide, kWide, 0, 1.f}, {0, kWide, kWide, 90, 0.5625f},
        {0, 1.f, kWide, 90, 1.f},  {0, 1.f, kWide, 0, 1.f},   {2, 1.f, kWide, 45, 1.f},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(calNoncustomLayoutScale(c.mode, c.canvas, c.video, c.rotation), c.scale, 1e-4f)
            << "mode " << c.mode << " rotation " << c.rotation;
    }
}

TEST(VideoLayoutAssistant, PointsFindTheirWayBack) {
    VideoLayoutAssistant layout;
    layout.changeAspect(0.5625f, kWide);
    layout.changeRotate(30);
    // Turning leaves the centre in place.
    expectNear(layout.screenVideoPointExchange(false, {{0.5f, 0.5f, 0}}, false)[0],
               Vector3f(0.5f, 0.5f, 0));

    layout.changePosition({0.25f, 0.5f, 0}, false);
    layout.changeScaleAtCenter({3, 3}, {0.25f, 0.5f, 0}, false);
    // Screen points run from 0 to 1 and positions from -1 to 1: 0.25 * 2 - 1 = -0.5. Scaling
    // around that same point must not move it.
    expectNear(layout.getPosition(), Vector3f(-0.5f, 0, 0));
    const Vector3f touched(0.2f, 0.7f, 0);
    const auto onClip = layout.screenVideoPointExchange(true, {touched}, false);
    expectNear(layout.screenVideoPointExchange(false, onClip, false)[0], touched);
}

}  // namespace
}  // namespace duzevuzuve
