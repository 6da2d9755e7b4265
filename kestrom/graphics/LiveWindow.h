#pragma once

#include <memory>
#include <mutex>

#include "kestrom/graphics/CustomSurface.h"

namespace duzevuzuve {

// The app's preview view as the engine sees it: hands the view's layer and size to the surface it
// is bound to. Main thread. Taking a layer away waits until nothing draws into it any more.
class LiveWindow {
public:
    LiveWindow();
    ~LiveWindow();

    // Takes the surface over from the live window it served before. Null only unbinds.
    void bindSurface(std::shared_ptr<CustomSurface> surface);

    void setWindow(std::shared_ptr<platform::Layer> layer);
    void changeSize(KGL::Extent2D pixels);
    void destroyWindow() { setWindow(nullptr); }

private:
    void resetWindowToSurfaceLocked();

    const uint32_t bindId_;
    std::mutex mutex_;  // taken before the surface's
    std::shared_ptr<CustomSurface> surface_;
    std::shared_ptr<platform::Layer> window_;
    KGL::Extent2D size_;
};

// What a view keeps of its live window. Others may hold the live window a little longer.
class LiveWindowHolder {
public:
    void release() { owned_ = nullptr; }

    void surfaceCreated(std::shared_ptr<platform::Layer> layer) {
        if (auto window = getLiveWindow()) window->setWindow(std::move(layer));
    }
    void surfaceDestroyed() {
        if (auto window = getLiveWindow()) window->destroyWindow();
    }
    void surfaceSizeChanged(int width, int height) {
        if (auto window = getLiveWindow()) window->changeSize({uint32_t(width), uint32_t(height)});
    }

    // Null once the window is gone.
    std::shared_ptr<LiveWindow> getLiveWindow() const { return window_.lock(); }

private:
    std::shared_ptr<LiveWindow> owned_ = std::make_shared<LiveWindow>();
    std::weak_ptr<LiveWindow> window_ = owned_;
};

}  // namespace duzevuzuve
