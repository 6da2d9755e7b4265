#pragma once

#include <optional>
#include <vector>

#include "kestrom/kgl/RenderTarget.h"
#include "kestrom/kgl/gles/GLFramebuffer.h"

namespace KGL {

// Textures to draw into. With several samples a pixel, drawing goes to buffers of the target's own,
// and reaches the textures when the next target is bound.
class GLRenderTarget : public RenderTarget {
public:
    GLRenderTarget(RenderSystem* renderSystem, const RenderTargetDescriptor& desc);
    ~GLRenderTarget() override;

    bool available() const override { return complete_; }
    Extent2D GetResolution() const override { return resolution_; }
    uint32_t GetSamples() const override { return samples_; }
    uint32_t GetNumColorAttachments() const override { return uint32_t(colorAttachments_.size()); }
    bool HasDepthAttachment() const override { return buffers_ & GL_DEPTH_BUFFER_BIT; }
    bool HasStencilAttachment() const override { return buffers_ & GL_STENCIL_BUFFER_BIT; }
    const RenderPass* GetRenderPass() const override { return renderPass_; }

    GLuint GetFramebuffer() const;  // to draw into
    void BlitOntoFramebuffer();     // resolves the samples

private:
    struct AttachedTexture {
        GLenum point;
        GLenum internalFormat;
    };

    std::vector<AttachedTexture> AttachTextures(
        const std::vector<AttachmentDescriptor>& attachments);
    void AttachDepthStencilBuffers(const std::vector<AttachmentDescriptor>& attachments);
    void AttachOwnBuffer(GLenum internalFormat, GLenum point);
    GLenum AddAttachment(AttachmentType type);  // answers the attachment point
    void SetDrawBuffers() const;

    Extent2D resolution_;
    uint32_t samples_;
    const RenderPass* renderPass_;
    bool complete_ = false;
    GLbitfield buffers_ = 0;  // those that the target has, as glClear() names them
    std::vector<GLenum> colorAttachments_;
    GLFramebuffer framebuffer_;  // holds the textures
    std::optional<GLFramebuffer> sampledFramebuffer_;
    std::vector<GLRenderbuffer> ownBuffers_;
};

}  // namespace KGL
