#pragma once

#include <vector>

#include "kestrom/kgl/RenderPass.h"
#include "kestrom/kgl/Texture.h"

namespace KGL {

enum class AttachmentType : uint32_t { Color, Depth, DepthStencil, Stencil };

struct AttachmentDescriptor {
    AttachmentType type = AttachmentType::Color;
    Texture* texture = nullptr;  // none: the target keeps a buffer of its own
    uint32_t mipLevel = 0;
    uint32_t arrayLayer = 0;
};

struct RenderTargetDescriptor {
    const RenderPass* renderPass = nullptr;
    Extent2D resolution;
    uint32_t samples = 1;
    std::vector<AttachmentDescriptor> attachments;
};

// A pass that keeps what the target's attachments hold.
RenderPassDescriptor RenderPassDesc(const RenderTargetDescriptor& desc);

// Anything that can be drawn into.
class RenderTarget : public Numbered<RenderTarget, kRenderTarget> {
public:
    using Numbered::Numbered;

    virtual bool available() const { return true; }  // false: the driver can't draw into it
    virtual Extent2D GetResolution() const = 0;
    virtual uint32_t GetSamples() const = 0;
    virtual uint32_t GetNumColorAttachments() const = 0;
    virtual bool HasDepthAttachment() const = 0;
    virtual bool HasStencilAttachment() const = 0;
    virtual const RenderPass* GetRenderPass() const = 0;
    bool IsRenderContext() const { return OnIsRenderContext(); }

protected:
    // Throw std::invalid_argument when an attachment has another size than the target.
    void ValidateResolution(const Extent2D& resolution) const;
    void ValidateMipResolution(const Texture& texture, uint32_t mipLevel) const;

private:
    virtual bool OnIsRenderContext() const { return false; }
};

}  // namespace KGL
