#pragma once

#include <memory>

#include "kestrom/core/ClockWrapper.h"
#include "kestrom/core/CustomThread.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/core/MediaRenderState.h"
#include "kestrom/graphics/CustomSurface.h"
#include "kestrom/graphics/Graphic.h"
#include "kestrom/playback/FPSController.h"

namespace duzevuzuve {

class VideoRenderDriver;

enum class CheckStatus { render, wait, exit };

// A thread that renders the timeline frame after frame on a GPU context of its own. Its kinds
// decide when a frame is due and where it goes.
class VideoRenderDevice : public CustomThread {
public:
    const std::shared_ptr<CustomSurface>& surface() const { return surface_; }

protected:
    VideoRenderDevice(const char* threadName, std::weak_ptr<VideoRenderDriver> driver,
                      std::shared_ptr<EventReporter> reporter, std::shared_ptr<ClockWrapper> clock);

    // A subclass calls it first in its destructor: the thread uses the whole object.
    void stopRendering();

    // All hooks run on the render thread, the first three once a cycle in this order.
    virtual CheckStatus onCheckDevice(VideoRenderDriver& driver) = 0;
    virtual int64_t onUpdateRenderPoint(PlayPoint& point) = 0;  // returns the time to render, in us
    virtual void onOutputDevice(VideoRenderDriver& driver, const MediaRenderState& state) = 0;
    virtual void onEndDevice(VideoRenderDriver& driver) = 0;
    virtual void destroyCustomGraphicRes() {}

    // GPU objects live from install to destroy.
    bool installGraphics();
    void destroyGraphics(VideoRenderDriver& driver);
    void changeGraphicSurfaceSize();

    void threadLoopInternal() final;

    FPSController fpsController_;
    std::shared_ptr<EventReporter> reporter_;
    std::shared_ptr<ClockWrapper> clock_;
    std::shared_ptr<CustomSurface> surface_;
    std::shared_ptr<Graphic> graphic_;
    PlayPoint renderPoint_;

private:
    std::weak_ptr<VideoRenderDriver> driver_;
};

}  // namespace duzevuzuve
