#pragma once

#include "kestrom/kgl/EventSource.h"
#include "kestrom/kgl/Surface.h"

namespace KGL {

class Canvas;

class CanvasEventListener : public Identified<kCanvasEventListener, Interface> {
public:
    virtual void OnProcessEvents(Canvas& /*sender*/) {}
    virtual void OnQuit(Canvas& /*sender*/, bool& /*veto*/) {}
};

// A surface that covers the whole screen of a small device.
class Canvas : public Identified<kCanvas, Surface>,
               public EventSource<Canvas, CanvasEventListener> {
public:
    using EventListener = CanvasEventListener;

    bool ProcessEvents() override {
        Post(&EventListener::OnProcessEvents);
        OnProcessEvents();
        return !HasQuit();
    }
    bool AdaptForVideoMode(VideoModeDescriptor&) override { return false; }
    std::unique_ptr<Display> FindResidentDisplay() const override {
        return Display::InstantiatePrimary();
    }

private:
    virtual void OnProcessEvents() = 0;  // the platform's own
};

}  // namespace KGL
