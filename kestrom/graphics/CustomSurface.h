#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

#include "kestrom/kgl/Surface.h"
#include "platform/Layer.h"

class CustomThread;

namespace duzevuzuve {

// The surface a render device draws into. The main thread only posts a new layer or size; the
// render thread takes it over at its next check. Without a layer the surface is off screen.
class CustomSurface : public KGL::Surface {
public:
    struct Change {
        bool window = false;  // the graphic must be made anew
        bool any = false;
    };

    // Woken when somebody waits for it to let go of a layer. Null when it ends.
    void setRenderThread(CustomThread* thread);

    // Main thread. An id tells which live window the surface serves; posts with another one are
    // refused. What takes a layer away returns when the render thread has let go of it.
    void changeBindId(uint32_t id);
    bool setPlatformWindow(uint32_t id, std::shared_ptr<platform::Layer> window);
    bool resetWindowIfFit(uint32_t id, const std::shared_ptr<platform::Layer>& window);
    bool changePlatformSize(uint32_t id, KGL::Extent2D size);

    // Render thread, once a cycle. When the layer changed, letGo() must end everything that draws
    // into the old one: the main thread may take that away as soon as the change is applied.
    Change applyChangeEvent(const std::function<void()>& letGo = [] {});
    // When the thread ends, with everything let go of.
    void resetUsingSurface();
    bool hasWindow() const;
    void setContentSize(KGL::Extent2D size);

    platform::Layer* GetNativeHandle() const override;
    KGL::Extent2D GetContentSize() const override;
    bool AdaptForVideoMode(KGL::VideoModeDescriptor&) override { return true; }
    std::unique_ptr<KGL::Display> FindResidentDisplay() const override {
        return KGL::Display::InstantiatePrimary();
    }

private:
    void waitUsingWindowFreeLocked(std::unique_lock<std::mutex>& lock,
                                   const std::shared_ptr<platform::Layer>& window);

    mutable std::mutex mutex_;
    std::condition_variable released_;
    CustomThread* renderThread_ = nullptr;
    uint32_t bindId_ = 0;  // 0: no live window
    bool sizeChanged_ = false;
    bool windowChanged_ = false;
    KGL::Extent2D pendingSize_;
    std::shared_ptr<platform::Layer> pendingWindow_;
    std::shared_ptr<platform::Layer> usingWindow_;
    KGL::Extent2D contentSize_;
};

}  // namespace duzevuzuve
