#pragma once

#include <string>

#include "kestrom/kgl/EventSource.h"
#include "kestrom/kgl/Surface.h"

namespace KGL {

struct WindowDescriptor {
    std::string title;
    Offset2D position;
    Extent2D size;  // of the part that is drawn into
    bool visible = false;
    bool borderless = false;
    bool centered = false;
};

class Window;

class WindowEventListener : public Identified<kWindowEventListener, Interface> {
public:
    virtual void OnProcessEvents(Window& /*sender*/) {}
    virtual void OnQuit(Window& /*sender*/, bool& /*veto*/) {}
    virtual void OnKeyDown(Window& /*sender*/, uint32_t /*key*/) {}
    virtual void OnKeyUp(Window& /*sender*/, uint32_t /*key*/) {}
    virtual void OnDoubleClick(Window& /*sender*/, uint32_t /*key*/) {}
    virtual void OnChar(Window& /*sender*/, wchar_t /*character*/) {}
    virtual void OnWheelMotion(Window& /*sender*/, int32_t /*motion*/) {}
    virtual void OnLocalMotion(Window& /*sender*/, Offset2D /*position*/) {}
    virtual void OnGlobalMotion(Window& /*sender*/, Offset2D /*motion*/) {}
    virtual void OnResize(Window& /*sender*/, Extent2D /*size*/) {}
    virtual void OnGetFocus(Window& /*sender*/) {}
    virtual void OnLostFocus(Window& /*sender*/) {}
    virtual void OnTimer(Window& /*sender*/, uint32_t /*timerID*/) {}
};

// A surface among others on a desktop. The platform's kind of window posts what happens to it.
class Window : public Identified<kWindow, Surface>,
               public EventSource<Window, WindowEventListener> {
public:
    using EventListener = WindowEventListener;

    virtual WindowDescriptor GetDesc() const = 0;
    virtual void SetDesc(const WindowDescriptor& desc) = 0;

    bool ProcessEvents() override;
    bool AdaptForVideoMode(VideoModeDescriptor& mode) override;
    // The display that shows at least half of the window.
    std::unique_ptr<Display> FindResidentDisplay() const override;

    bool HasFocus() const { return focus_; }
    void PostKeyDown(uint32_t key) { Post(&EventListener::OnKeyDown, key); }
    void PostKeyUp(uint32_t key) { Post(&EventListener::OnKeyUp, key); }
    void PostDoubleClick(uint32_t key) { Post(&EventListener::OnDoubleClick, key); }
    void PostChar(wchar_t character) { Post(&EventListener::OnChar, character); }
    void PostWheelMotion(int32_t motion) { Post(&EventListener::OnWheelMotion, motion); }
    void PostLocalMotion(Offset2D position) { Post(&EventListener::OnLocalMotion, position); }
    void PostGlobalMotion(Offset2D motion) { Post(&EventListener::OnGlobalMotion, motion); }
    void PostResize(Extent2D size) { Post(&EventListener::OnResize, size); }
    void PostGetFocus();
    void PostLostFocus();
    void PostTimer(uint32_t timerID) { Post(&EventListener::OnTimer, timerID); }

private:
    virtual void OnProcessEvents() = 0;  // the platform's own

    bool focus_ = false;
};

}  // namespace KGL
