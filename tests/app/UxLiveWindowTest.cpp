#include "kestrom/app/UxLiveWindow.h"

#include <gtest/gtest.h>

#include "kestrom/graphics/LiveWindow.h"

using namespace duzevuzuve;

// The engine may have the layer exactly while the view is in a window and the app is active.
TEST(UxLiveWindow, LendsItsLayerWhileItIsShown) {
    auto surface = std::make_shared<CustomSurface>();
    UxLiveWindow view;
    view.getNdk().getLiveWindow()->bindSurface(surface);
    auto lent = [&] {
        surface->applyChangeEvent();
        return surface->GetNativeHandle() == view.layer().get();
    };
    // Stands for a render thread, which lets go at once.
    auto leave = [&](auto&& change) {
        surface->resetUsingSurface();
        change();
    };

    view.resize({50, 40});
    EXPECT_FALSE(lent());
    view.enterWindow();
    EXPECT_TRUE(lent());
    EXPECT_EQ(surface->GetContentSize(), (KGL::Extent2D{50, 40}));

    view.setScaleFactor(2);
    EXPECT_TRUE(lent());
    EXPECT_EQ(surface->GetContentSize(), (KGL::Extent2D{100, 80}));

    leave([] { platform::View::setApplicationActive(false); });
    EXPECT_FALSE(lent());
    leave([&] { view.leaveWindow(); });
    platform::View::setApplicationActive(true);
    EXPECT_FALSE(lent());
    view.enterWindow();
    EXPECT_TRUE(lent());
    EXPECT_EQ(surface->GetContentSize(), (KGL::Extent2D{100, 80}));
    leave([&] { view.manualRelease(); });
}
