/*
 * Checks three small helpers of the preview with plain numbers, without a timeline or a window:
 * how a picture is fitted into a surface, how a frame rate is measured, and which targets of a
 * drag are kept. Where timing matters the times are passed in as microseconds, so no test has to
 * wait.
 */
#include <gtest/gtest.h>

#include "kestrom/playback/RateCalculator.h"
#include "kestrom/playback/SeekEventMgr.h"
#include "kestrom/playback/SurfaceViewportCalculator.h"

using namespace duzevuzuve;

TEST(SurfaceViewportCalculator, FitsThePictureIntoTheSurface) {
    struct Case {
        KGL::Extent2D surface, content;
        KGL::Viewport viewport;
    };
    // In the first case the height decides: 500 * 1920 / 1080 is 888 when rounded down, and (1000
    // - 888) / 2 leaves 56 at the left. Content without a size gets the whole surface.
    for (const Case& c : {Case{{1000, 500}, {1920, 1080}, {56, 0, 888, 500}},
                          Case{{500, 1000}, {1920, 1080}, {0, 359, 500, 281}},
                          Case{{1000, 500}, {0, 0}, {0, 0, 1000, 500}}}) {
        SurfaceViewportCalculator calculator;
        calculator.setRealSurfaceSize(c.surface);
        calculator.setContentSize(c.content);
        const KGL::Viewport& viewport = calculator.viewport();
        EXPECT_EQ(viewport.x, c.viewport.x);
        EXPECT_EQ(viewport.y, c.viewport.y);
        EXPECT_EQ(viewport.width, c.viewport.width);
        EXPECT_EQ(viewport.height, c.viewport.height);
    }
    SurfaceViewportCalculator phone;
    phone.setMaxSize({1920, 1080});
    phone.setRealSurfaceSize({1170, 2532});
    // The limit is one of area: 980 * 2120 is about as many pixels as 1920 * 1080, though 2120 is
    // longer than either side of the limit.
    EXPECT_EQ(phone.limitedSize(), (KGL::Extent2D{980, 2120}));
}

TEST(RateCalculator, MeasuresOverMoreThanASecond) {
    const auto measure = [](int fps) {
        RateCalculator calculator;
        for (int i = 0; i <= fps * 11; ++i) calculator.notifyRender(true, i * 1000000LL / fps);
        return std::pair(calculator.realFps(), calculator.validFps());
    };
    EXPECT_EQ(measure(30), std::pair(30, 31));
    EXPECT_EQ(measure(60), std::pair(60, 60));
    EXPECT_EQ(measure(4), std::pair(4, 8));

    RateCalculator paused;
    // These calls span almost two seconds, enough for a rate if they counted.
    for (int i = 0; i < 200; ++i) paused.notifyRender(false, i * 10000);
    EXPECT_EQ(paused.realFps(), 0);
}

// While a seek is being shown, a drag leaves milestones 100 ms apart and its newest target.
TEST(SeekEventMgr, KeepsTheNewestTargets) {
    constexpr int64_t kSecond = 1000000;
    SeekEventMgr seeks;
    EXPECT_EQ(seeks.pushAndGetSeekEvent(10, kSecond), 10);
    EXPECT_FALSE(seeks.hasSeekEvent());
    EXPECT_EQ(seeks.adjustPlayTime(5), 5);
    seeks.pushSeekEvent(20, kSecond + 50000);
    // Both come less than 100 ms after 10 was issued, so 30 takes the place of 20.
    seeks.pushSeekEvent(30, kSecond + 99999);
    EXPECT_EQ(seeks.adjustPlayTime(5), 30);
    EXPECT_EQ(seeks.getSeekEvent(), 30);
    EXPECT_EQ(seeks.getSeekEvent(), std::nullopt);

    // These come at 400, 500 and 600 ms. 40 gives way to 50, while 70 is kept only 50 ms after 60
    // because it is the newest.
    for (int target : {40, 50, 60}) seeks.pushSeekEvent(target, kSecond + target * 10000);
    seeks.pushSeekEvent(70, kSecond + 650000);
    EXPECT_EQ(seeks.getSeekEvent(), 50);
    EXPECT_EQ(seeks.getSeekEvent(), 60);
    EXPECT_EQ(seeks.getSeekEvent(), 70);
    seeks.pushSeekEvent(80);
    seeks.clearEvent();
    EXPECT_FALSE(seeks.hasSeekEvent());
}
