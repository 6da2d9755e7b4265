#pragma once

#include "kestrom/kgl/RenderTarget.h"
#include "kestrom/kgl/Surface.h"

namespace KGL {

struct RenderContextDescriptor {
    VsyncDescriptor vsync;
    uint32_t samples = 1;
    VideoModeDescriptor videoMode;
};

// The target whose frames a surface shows. It makes the GPU usable on the thread that creates it.
class RenderContext : public Identified<kRenderContext, RenderTarget> {
public:
    RenderContext(RenderSystem* renderSystem, const VideoModeDescriptor& videoMode,
                  const VsyncDescriptor& vsync)
        : Identified(renderSystem), videoMode_(videoMode), vsync_(vsync) {}

    virtual void Present() = 0;

    // Both answer false and keep the old settings when the new ones can't be had.
    bool SetVideoMode(const VideoModeDescriptor& videoMode);
    bool SetVsync(const VsyncDescriptor& vsync);
    // With the cache off, every change of state reaches the GPU, known or not.
    virtual void disableRenderStateCache(bool /*disable*/) {}
    // Undoes what other code has set on the GPU.
    virtual void restoreRenderState() {}

    const VideoModeDescriptor& GetVideoMode() const { return videoMode_; }
    const VsyncDescriptor& GetVsync() const { return vsync_; }
    Surface* GetSurface() const { return surface_.get(); }
    virtual Format GetColorFormat() const = 0;
    virtual Format GetDepthStencilFormat() const = 0;

    Extent2D GetResolution() const override { return videoMode_.resolution; }
    uint32_t GetNumColorAttachments() const override { return 1; }
    bool HasDepthAttachment() const override;
    bool HasStencilAttachment() const override;

protected:
    // Takes the surface's size into the mode. Without a surface the context is off screen.
    void SetOrCreateSurface(const std::shared_ptr<Surface>& surface,
                            const VideoModeDescriptor& videoMode);
    bool SetDisplayFullscreenMode(const VideoModeDescriptor& videoMode);
    void ShareSurfaceAndConfig(const RenderContext& other);

private:
    virtual bool OnSetVideoMode(const VideoModeDescriptor& videoMode) = 0;
    virtual bool OnSetVsync(const VsyncDescriptor& vsync) = 0;
    bool OnIsRenderContext() const override { return true; }
    bool SetDisplayMode(const VideoModeDescriptor& videoMode);

    std::shared_ptr<Surface> surface_;
    VideoModeDescriptor videoMode_;
    VsyncDescriptor vsync_;
};

}  // namespace KGL
