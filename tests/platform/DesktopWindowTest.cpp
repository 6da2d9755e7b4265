/*
 * Opens a window around a view with SDL's dummy video driver, which needs no display, and checks
 * that the view is told when it enters the window and, once the window is destroyed, that it
 * leaves.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/DesktopWindow.h"

using namespace platform;

TEST(DesktopWindow, PutsTheViewOnScreenForAsLongAsItLives) {
    struct Watched : View {
        void didEnterWindow() override { inWindow = true; }
        void willLeaveWindow() override { inWindow = false; }
        bool inWindow = false;
    } view;
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    auto window = DesktopWindow::open(view, "test", {320, 180});
    ASSERT_TRUE(window);
    EXPECT_TRUE(view.inWindow);
    EXPECT_EQ(view.layer()->pixelWidth(), 320);
    view.layer()->present(view.layer()->nextPicture(320, 180));
    EXPECT_TRUE(window->update());
    window = nullptr;
    EXPECT_FALSE(view.inWindow);

    // SDL knows no driver of this name, so open() fails and gives null.
    setenv("SDL_VIDEODRIVER", "none of them", 1);
    EXPECT_FALSE(DesktopWindow::open(view, "test", {320, 180}));
    unsetenv("SDL_VIDEODRIVER");
}
