/*
 * Drives a window and its listeners with posted events, without a real window behind them. A quit
 * request goes to listeners that may veto it, and ProcessEvents() tells whether the window stays
 * open; for Input it also marks the step to the next frame.
 */
#include "kestrom/kgl/Window.h"

#include <gtest/gtest.h>

#include "kestrom/kgl/Input.h"

using namespace KGL;

namespace {

class FakeWindow : public Window {
public:
    platform::Layer* GetNativeHandle() const override { return nullptr; }
    Extent2D GetContentSize() const override { return desc_.size; }
    WindowDescriptor GetDesc() const override { return desc_; }
    void SetDesc(const WindowDescriptor& desc) override { desc_ = desc; }

private:
    void OnProcessEvents() override {}

    WindowDescriptor desc_;
};

class Refusing : public WindowEventListener {
public:
    bool refuse = true;
    void OnQuit(Window&, bool& veto) override { veto = refuse; }
};

}  // namespace

TEST(Window, StaysOpenWhileAListenerRefuses) {
    FakeWindow window;
    const auto refusing = std::make_shared<Refusing>();
    window.AddEventListener(refusing);
    // Comes after the refusing listener and must leave its veto standing.
    window.AddEventListener(std::make_shared<Input>());
    window.PostQuit();
    EXPECT_TRUE(window.ProcessEvents());
    refusing->refuse = false;
    window.PostQuit();
    EXPECT_FALSE(window.ProcessEvents());
}

TEST(Window, IsShownWhereHalfOfItIsVisible) {
    FakeWindow window;
    // At -50, 50 of the 100 columns lie right of x = 0, exactly half; at -51 it is 49, too few.
    window.SetDesc({.position = {-50, 0}, .size = {100, 100}});
    EXPECT_TRUE(window.FindResidentDisplay());
    window.SetDesc({.position = {-51, 0}, .size = {100, 100}});
    EXPECT_FALSE(window.FindResidentDisplay());
}

TEST(Input, TellsWhatHappenedSinceTheLastFrame) {
    FakeWindow window;
    const auto input = std::make_shared<Input>();
    window.AddEventListener(input);
    // Added twice, yet it must hear each event once: the wheel sum below is 2 + 3 = 5, not 10.
    window.AddEventListener(input);

    window.PostKeyDown('A');
    window.PostKeyDown('B');
    window.PostWheelMotion(2);
    window.PostWheelMotion(3);
    EXPECT_TRUE(input->KeyDown('A') && input->KeyPressed(Input::kAnyKey));
    EXPECT_EQ(input->GetWheelMotion(), 5);

    window.ProcessEvents();
    EXPECT_FALSE(input->KeyDown('A'));
    EXPECT_EQ(input->GetWheelMotion(), 0);
    // A is still held from the last frame, so this is a repeat and not a new press.
    window.PostKeyDown('A');
    EXPECT_FALSE(input->KeyDown('A'));
    EXPECT_TRUE(input->KeyDownRepeated('A'));

    window.PostKeyUp('A');
    EXPECT_TRUE(input->KeyUp('A') && !input->KeyPressed('A'));
    // B is still down.
    EXPECT_TRUE(input->KeyPressed(Input::kAnyKey));
    window.PostKeyUp('B');
    EXPECT_FALSE(input->KeyPressed(Input::kAnyKey));
}
