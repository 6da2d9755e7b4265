/*
 * Checks the conversion between screen and video coordinates against a picture that was really
 * drawn. The film's colours encode its own coordinates, so a pixel read from the captured frame
 * tells which video point lies there. The assistant gets the same rotation, scale and position as
 * the clip, and its answers must agree with the pixels and survive the way back.
 */
#include "kestrom/app/UxVideoLayoutAssistant.h"

#include <gtest/gtest.h>

#include "tests/app/Host.h"
#include "tests/support/MadeMedia.h"

TEST(LayoutAssistant, FindsThePixelUnderTheFinger) {
    // Green grows to the right and blue downwards.
    const std::string film = makeMedia(
        "place.mov",
        "-f lavfi -i \"color=s=320x180:r=25:d=2,format=gbrp,geq=r=0:g='255*X/W':b='255*Y/H'\" "
        "-c:v qtrle");
    const auto host = std::make_shared<Host>();
    const auto context = UxTimelineContext::create();
    context->editorDelegate = host;
    constexpr int kWidth = 400, kHeight = 300;
    context->getTimeline()->changeVideoSize(kWidth, kHeight);
    const auto clip = context->getTimeline()->appendVideoTrack()->appendClip(film);
    const auto norm = clip->getNormEffect();
    norm->setRotateDegree(30);
    norm->setScale({1.4F, 1.4F});
    norm->setPosition({0.2F, -0.3F, 0});
    const auto window = UxLiveWindow::create();
    window->resize({kWidth, kHeight});
    window->enterWindow();
    context->connectWindow(window);
    context->seek(500000);
    const auto shows = [&](int x, int y, int colour) {
        // Rows are packed without padding, four bytes to a pixel. Colour 1 is green and so gives
        // the video's x from 0 to 1; colour 2 is blue and gives y.
        return host->picture->rgba[(size_t(y) * host->picture->width + x) * 4 + colour] / 255.0;
    };
    // Each try captures anew, since an early frame may not hold the film yet. Green above 0.1 in
    // the middle shows that it does.
    ASSERT_TRUE(pumpUntil([&] {
        return host->waitFor("frame " + std::to_string(context->captureFrame())) && host->picture &&
               shows(kWidth / 2, kHeight / 2, 1) > 0.1;
    }));
    ASSERT_EQ(host->picture->width, kWidth);

    UxVideoLayoutAssistant layout;
    layout.setCanvasVideoAspect(float(kWidth) / kHeight, clip->getVideoAspect());
    layout.changeAffine(norm->getRotateDegree(), norm->getScale(), norm->getPosition(), true);
    UxVecArray touched;
    // The points must fall inside the turned film, because the background carries no coordinates.
    for (const UxVec3 point : {UxVec3{0.5F, 0.5F}, {0.7F, 0.6F}, {0.4F, 0.75F}, {0.8F, 0.8F}})
        touched.addVec3(point);
    const UxVecArray found = layout.screen2VideoPoint(touched, false);
    const UxVecArray back = layout.video2ScreenPoint(found, false);
    for (int i = 0; i < touched.count3(); ++i) {
        const UxVec3 at = touched.getVec3(i);
        const int x = int(at.x * kWidth), y = int(at.y * kHeight);
        // 0.02 is about five of the 255 colour steps, which leaves room for rounding and for
        // sampling between pixels.
        EXPECT_NEAR(found.getVec3(i).x, shows(x, y, 1), 0.02) << i;
        EXPECT_NEAR(found.getVec3(i).y, shows(x, y, 2), 0.02) << i;
        EXPECT_NEAR(back.getVec3(i).x, at.x, 1e-4);
        EXPECT_NEAR(back.getVec3(i).y, at.y, 1e-4);
    }
}
