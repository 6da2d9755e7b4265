/*
 * Holds the window behaviour that platforms share: event processing, video mode changes, finding
 * the display and tracking focus.
 */
#include "kestrom/kgl/Window.h"

namespace KGL {

bool Window::ProcessEvents() {
    // Listeners are called before the platform handles its own events.
    Post(&EventListener::OnProcessEvents);
    OnProcessEvents();
    return !HasQuit();
}

bool Window::AdaptForVideoMode(VideoModeDescriptor& mode) {
    WindowDescriptor desc = GetDesc();
    desc.size = mode.resolution;
    desc.borderless = mode.fullscreen;
    desc.centered = !mode.fullscreen;
    if (mode.fullscreen) desc.position = {};
    SetDesc(desc);
    return true;
}

std::unique_ptr<Display> Window::FindResidentDisplay() const {
    const WindowDescriptor desc = GetDesc();
    auto display = Display::InstantiatePrimary();
    const Offset2D origin = display->GetOffset();
    const Extent2D screen = display->GetDisplayMode().resolution;
    const auto visible = [](int64_t start, int64_t size, int64_t screenStart, int64_t screenSize) {
        // Clamped at 0, since a window off screen both ways would otherwise multiply two negative
        // lengths into a positive area.
        return std::max<int64_t>(
            0, std::min(start + size, screenStart + screenSize) - std::max(start, screenStart));
    };
    const int64_t area = visible(desc.position.x, desc.size.width, origin.x, screen.width) *
                         visible(desc.position.y, desc.size.height, origin.y, screen.height);
    // Exactly half is enough: with 400 of 800 columns visible at full height, the display is
    // returned.
    if (area * 2 < int64_t{desc.size.width} * desc.size.height) return nullptr;
    return display;
}

void Window::PostGetFocus() {
    // Set before posting, so that listeners already see the new state.
    focus_ = true;
    Post(&EventListener::OnGetFocus);
}

void Window::PostLostFocus() {
    focus_ = false;
    Post(&EventListener::OnLostFocus);
}

}  // namespace KGL
