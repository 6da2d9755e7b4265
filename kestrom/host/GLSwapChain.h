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
    // Takes over the context that is current on the calling thread.
    static std::unique_ptr<GLSwapChain> fromCurrentContext();
    ~GLSwapChain();
    GLSwapChain(const GLSwapChain&) = delete;
    GLSwapChain& operator=(const GLSwapChain&) = delete;

    // Null: off screen. A chain that has a context keeps it and its layer.
    bool create(std::shared_ptr<platform::Layer> layer);
    void destroy();
    bool isValid() const { return context_ != nullptr; }

    // Binds a frame of the layer's present size, with depth and stencil. False when that can't be
    // drawn into.
    bool makeCurrent();
    void swap();
    KGL::Extent2D getSize() const { return size_; }

    // Off screen, with this one's textures and programs: for loading on another thread. Null
    // without a context.
    std::unique_ptr<GLSwapChain> createShareSwapChain() const;

private:
    bool resize(KGL::Extent2D size);
    void deleteFrame();

    std::unique_ptr<platform::GLContext> context_;
    std::shared_ptr<platform::Layer> layer_;
    KGL::Extent2D size_;
    uint32_t framebuffer_ = 0;
    uint32_t buffers_[2] = {};  // colour; depth and stencil
};

}  // namespace duzevuzuve
