#pragma once

#include <memory>
#include <optional>

#include "kestrom/kgl/gles/GLFramebuffer.h"
#include "platform/GLContext.h"
#include "platform/Layer.h"

namespace KGL {

// An OpenGL context with the mirror of its state. It draws frames for a layer when it has one.
class GLContext {
public:
    // Objects are shared with the other context. The new one is current on the calling thread.
    GLContext(const Extent2D& size, platform::Layer* layer, const GLContext* shared);
    ~GLContext();
    GLContext(const GLContext&) = delete;
    GLContext& operator=(const GLContext&) = delete;

    // The calling thread's context and state manager; null leaves it without.
    static bool MakeCurrent(GLContext* context);
    static GLContext* Active();

    bool available() const { return context_ != nullptr; }
    Extent2D GetSize() const { return size_; }
    void Resize(const Extent2D& size);  // a layer's own size wins
    void SwapBuffers();
    GLStateManager& GetStateManager() { return stateManager_; }

private:
    struct Frame {
        explicit Frame(const Extent2D& size) : color(GL_RGBA8, size, 1) {}

        GLFramebuffer framebuffer;
        GLRenderbuffer color;
    };

    void InitRenderStates();

    GLStateManager stateManager_;
    const std::unique_ptr<platform::GLContext> context_;
    platform::Layer* const layer_;
    Extent2D size_;
    std::optional<Frame> frame_;
};

}  // namespace KGL
