/*
 * Keeps one active context per thread and binds the matching state manager along with it, so that
 * the mirror belongs to the context being changed. With a layer, drawing goes to a framebuffer
 * backed by a renderbuffer, and SwapBuffers reads those pixels into a picture for the layer to
 * present. Without a layer or a platform context there is no frame, and SwapBuffers does nothing.
 */
#include "kestrom/kgl/gles/GLContext.h"

#include <algorithm>

#include "kestrom/kgl/gles/GLError.h"

namespace KGL {

namespace {

thread_local GLContext* activeContext = nullptr;

}  // namespace

GLContext::GLContext(const Extent2D& size, platform::Layer* layer, const GLContext* shared)
    : context_(platform::GLContext::create(shared ? shared->context_.get() : nullptr)),
      layer_(layer) {
    if (context_) {
        MakeCurrent(this);
        InitRenderStates();
    }
    Resize(size);
}

// The frame's OpenGL objects are deleted while this context is current. The one active before
// comes back afterwards, unless it was this one.
GLContext::~GLContext() {
    GLContext* previous = activeContext;
    if (context_) {
        MakeCurrent(this);
        frame_.reset();
        KGL_CHECK(glFinish());
    }
    MakeCurrent(previous == this ? nullptr : previous);
}

bool GLContext::MakeCurrent(GLContext* context) {
    if (context == activeContext) return true;
    if (!context)
        platform::GLContext::releaseCurrent();
    else if (!context->context_ || !context->context_->makeCurrent())
        return false;
    // Reached only after the platform switch has worked, so a failed switch leaves the manager and
    // activeContext as they were.
    GLStateManager::BindGLStateManager(context ? &context->stateManager_ : nullptr);
    activeContext = context;
    return true;
}

GLContext* GLContext::Active() {
    return activeContext;
}

void GLContext::InitRenderStates() {
    stateManager_.DetermineExtensionsAndLimits();
    stateManager_.Restore();
}

void GLContext::Resize(const Extent2D& size) {
    size_ = {std::max(size.width, 1u), std::max(size.height, 1u)};
    if (!layer_ || !context_) return;
    size_ = {uint32_t(std::max(layer_->pixelWidth(), 1)),
             uint32_t(std::max(layer_->pixelHeight(), 1))};
    const GLStateMangerGuard ownState(&stateManager_);
    if (frame_) {
        // New storage under the same renderbuffer name keeps the attachment, so the framebuffer
        // needs no second setup.
        GLRenderbuffer::AllocStorage(frame_->color.GetID(), GL_RGBA8, size_, 1);
    } else {
        frame_.emplace(size_).framebuffer.Bind();
        AttachRenderbuffer(frame_->color.GetID(), GL_COLOR_ATTACHMENT0);
        ValidateFramebufferStatus("GLContext frame failed");
        stateManager_.SetDefaultFramebuffer(frame_->framebuffer.GetID());
    }
    Log::kgl_log(32, "Screen Size: %u x %u\n", size_.width, size_.height);
}

void GLContext::SwapBuffers() {
    if (!frame_) return;
    const auto width = GLsizei(size_.width), height = GLsizei(size_.height);
    const auto picture = layer_->nextPicture(width, height);
    frame_->framebuffer.Bind(GLFramebufferTarget::ReadFramebuffer);
    KGL_CHECK(glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, picture->rgba.data()));
    layer_->present(picture);
}

}  // namespace KGL
