/*
 * Creates the GLContext behind a render context and tells its state manager the height of the
 * render target, at the start and after each change of video mode.
 */
#include "kestrom/kgl/gles/GLRenderContext.h"

namespace KGL {

GLRenderContext::GLRenderContext(RenderSystem* renderSystem, const RenderContextDescriptor& desc,
                                 const std::shared_ptr<Surface>& surface,
                                 const GLRenderContext* shared)
    : RenderContext(renderSystem, desc.videoMode, desc.vsync), samples_(desc.samples) {
    SetOrCreateSurface(surface, desc.videoMode);
    // Taken from the caller's surface; without one the context is given a null layer.
    platform::Layer* layer = surface ? surface->GetNativeHandle() : nullptr;
    context_ = std::make_unique<GLContext>(GetVideoMode().resolution, layer,
                                           shared ? shared->context_.get() : nullptr);
    // GetResolution asks the context for its size, so this has to wait until context_ is set.
    context_->GetStateManager().NotifyRenderTargetHeight(int(GetResolution().height));
}

bool GLRenderContext::GLMakeCurrent(GLRenderContext* renderContext) {
    return GLContext::MakeCurrent(renderContext ? renderContext->context_.get() : nullptr);
}

bool GLRenderContext::OnSetVideoMode(const VideoModeDescriptor& videoMode) {
    // The resize comes first, because the height reported next is read back from the context.
    context_->Resize(videoMode.resolution);
    context_->GetStateManager().NotifyRenderTargetHeight(int(GetResolution().height));
    return SetDisplayFullscreenMode(videoMode);
}

}  // namespace KGL
