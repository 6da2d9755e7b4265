/*
 * Presents an owned GLContext as a RenderContext: swapping, state cache control and the size are
 * passed on to it or its state manager. The color and depth formats are fixed answers that don't
 * depend on the descriptor.
 */
#pragma once

#include "kestrom/kgl/RenderContext.h"
#include "kestrom/kgl/gles/GLContext.h"

namespace KGL {

class GLRenderContext : public RenderContext {
public:
    GLRenderContext(RenderSystem* renderSystem, const RenderContextDescriptor& desc,
                    const std::shared_ptr<Surface>& surface, const GLRenderContext* shared);

    // Makes it the calling thread's, or leaves the thread without one.
    static bool GLMakeCurrent(GLRenderContext* renderContext);
    bool IsCurrent() const { return GLContext::Active() == context_.get(); }

    bool available() const override { return context_->available(); }
    void Present() override { context_->SwapBuffers(); }
    void disableRenderStateCache(bool disable) override {
        context_->GetStateManager().DisableCache(disable);
    }
    void restoreRenderState() override { context_->GetStateManager().Restore(); }
    // Asks the context and not the video mode, so it can't be called before context_ exists.
    Extent2D GetResolution() const override { return context_->GetSize(); }
    uint32_t GetSamples() const override { return samples_; }
    // There is no render pass object to give. A GLGraphicsPSO built with this null assumes one
    // color attachment.
    const RenderPass* GetRenderPass() const override { return nullptr; }
    Format GetColorFormat() const override { return Format::RGBA8UNorm; }
    Format GetDepthStencilFormat() const override { return Format::D24UNormS8UInt; }

private:
    bool OnSetVideoMode(const VideoModeDescriptor& videoMode) override;
    // Frames are handed over when they are presented: there is nothing to wait for.
    bool OnSetVsync(const VsyncDescriptor&) override { return true; }

    uint32_t samples_;
    // Owned by this object alone; a render context that shares with it gets a plain pointer in its
    // constructor.
    std::unique_ptr<GLContext> context_;
};

}  // namespace KGL
