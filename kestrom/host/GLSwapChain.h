#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/Export.h"
#include "kestrom/core/Extent2D.h"
#include "platform/GLContext.h"
#include "platform/Layer.h"

namespace duzevuzuve {

// An OpenGL ES 3 context for drawing of the app's own, with a frame that a layer shows. One thread
// at a time; not the engine's render threads, whose contexts it would push aside.
class KESTROM_API GLSwapChain {
public:
    GLSwapChain() = default;
    explicit GLSwapChain(std::unique_ptr<platform::GLContext> context);  // off screen
    ~GLSwapChain();
    GLSwapChain(const GLSwapChain&) = delete;
    GLSwapChain& operator=(const GLSwapChain&) = delete;

    // Gives the layer the screen's scale and makes the new context current; without a layer it is
    // off screen, and not current yet. A chain that has a context keeps it and its layer.
    bool create(std::shared_ptr<platform::Layer> layer);
    void destroy();
    bool isValid() const { return context_ != nullptr; }
    bool supportGLES30() const { return context_ && context_->majorVersion() >= 3; }

    // Binds a frame of the layer's present size, with depth and stencil. False when that can't be
    // drawn into.
    bool makeCurrent();
    // Shows the frame. Always true: without one there is nothing to do.
    bool swap();
    // The calling thread lets go of the context, so that another one can make it current.
    void detach();

    // A new, transparent frame of that many pixels, unless it has this size; makeCurrent() goes
    // back to the layer's. Makes the context current. False when it can't; off screen it does
    // nothing.
    bool resize(uint32_t width, uint32_t height);
    KGL::Extent2D getSize() const { return size_; }

    // Off screen, with this one's textures and programs: for loading on another thread. Null
    // without a context.
    std::unique_ptr<GLSwapChain> createShareSwapChain() const;

private:
    bool createFrame(KGL::Extent2D size);
    void deleteFrame();

    std::unique_ptr<platform::GLContext> context_;
    std::shared_ptr<platform::Layer> layer_;
    KGL::Extent2D size_;
    uint32_t framebuffer_ = 0;
    uint32_t buffers_[2] = {};  // colour; depth and stencil
};

// A chain over the context that is current on the calling thread, and one that waits for create().
KESTROM_API std::shared_ptr<GLSwapChain> createDefaultSwapChainOnGLThread();
KESTROM_API std::shared_ptr<GLSwapChain> createEmptySwapChain();

}  // namespace duzevuzuve
