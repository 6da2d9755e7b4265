/*
 * Records the calls a view gets as a line of words and compares it with the expected one, which
 * checks order and number at once. Views hear of entering and leaving a window, of new sizes and
 * of the application's state, and a subview takes its size and window from the view that it is in.
 * The last test covers the pictures of a layer.
 */
#include "platform/View.h"

#include <gtest/gtest.h>

#include <string>

using namespace platform;

namespace {

struct RecordingView : View {
    std::string events;
    void didEnterWindow() override { events += "enter "; }
    void willLeaveWindow() override { events += "leave "; }
    void didResize() override { events += std::to_string(layer()->pixelWidth()) + " "; }
    void applicationDidBecomeActive() override { events += "active "; }
    void applicationWillResignActive() override { events += "inactive "; }
};

}  // namespace

TEST(View, TellsEachChangeOnce) {
    RecordingView view;
    view.layer()->setScale(3);
    view.enterWindow();
    view.enterWindow();
    view.resize({375, 667});
    // This is static and reaches the view through its window. The state is shared by all tests in
    // the process, so it is set back to active below.
    View::setApplicationActive(false);
    View::setApplicationActive(false);
    View::setApplicationActive(true);
    view.leaveWindow();
    // Width 375 at scale 3 is 1125 pixels. Repeated calls add no second word.
    EXPECT_EQ(view.events, "enter 1125 inactive active leave ");
}

TEST(View, FillsTheViewThatItIsIn) {
    RecordingView one, other;
    const auto inner = std::make_shared<RecordingView>();
    one.resize({100, 50});
    one.addSubview(inner);
    one.enterWindow();
    other.resize({30, 20});
    other.addSubview(inner);  // which isn't in a window
    other.enterWindow();
    other.resize({40, 20});
    inner->removeFromSuperview();
    other.resize({50, 20});
    // Adding inner to other takes it out of one, hence leave before 30. Once it is removed, the
    // width of 50 doesn't reach it.
    EXPECT_EQ(inner->events, "100 enter leave 30 enter 40 leave ");
}

TEST(Layer, AReaderKeepsItsPictureWhileLaterOnesArePresented) {
    Layer layer;
    EXPECT_FALSE(layer.presentedPicture());
    std::shared_ptr<const LayerPicture> kept;
    for (uint8_t shade = 0; shade < 4; ++shade) {
        auto picture = layer.nextPicture(2, 2);
        picture->rgba.assign(16, shade);
        layer.present(picture);
        // The picture is held while three more are presented. If the layer drew into it again, its
        // shade would no longer be 0.
        if (shade == 0) kept = layer.presentedPicture();
    }
    EXPECT_EQ(kept->rgba[0], 0);
    EXPECT_EQ(layer.presentedPicture()->rowFromTop(0)[0], 3);
    EXPECT_EQ(layer.presentedCount(), 4u);
}
