/*
 * Derives a render pass from a target's attachments and gives derived targets their size checks.
 * The pass loads and stores each attachment, so drawing adds to what is already there. The mip
 * check reduces a texture level to width and height and hands them to the plain check, which
 * compares them with GetResolution().
 */
#include "kestrom/kgl/RenderTarget.h"

#include <stdexcept>
#include <string>

namespace KGL {

RenderPassDescriptor RenderPassDesc(const RenderTargetDescriptor& desc) {
    RenderPassDescriptor pass;
    for (const AttachmentDescriptor& attachment : desc.attachments) {
        // The texture's own format wins; `without` steps in when there is no texture or its format
        // is Undefined. A Depth attachment without a texture thus becomes D32Float, while a color
        // one stays Undefined.
        const auto keep = [&](Format without) {
            const Format own =
                attachment.texture ? attachment.texture->GetDesc().format : Format::Undefined;
            return AttachmentFormatDescriptor{own == Format::Undefined ? without : own,
                                              AttachmentLoadOp::Load, AttachmentStoreOp::Store};
        };
        switch (attachment.type) {
            case AttachmentType::Color:
                pass.colorAttachments.push_back(keep(Format::Undefined));
                break;
            case AttachmentType::Depth:
                pass.depthAttachment = keep(Format::D32Float);
                break;
            case AttachmentType::DepthStencil:
                // Both slots get the same descriptor, so they agree in format, load and store.
                pass.depthAttachment = pass.stencilAttachment = keep(Format::D24UNormS8UInt);
                break;
            case AttachmentType::Stencil:
                pass.stencilAttachment = keep(Format::D24UNormS8UInt);
                break;
        }
    }
    return pass;
}

void RenderTarget::ValidateResolution(const Extent2D& resolution) const {
    if (resolution.width == 0 || resolution.height == 0)
        throw std::invalid_argument(
            "invalid resolution of render tartget attachment (at least one component is zero)");
    // The derived class answers this, so it must know its size before it validates its first
    // attachment.
    const Extent2D own = GetResolution();
    if (resolution == own) return;
    const auto text = [](const Extent2D& e) {
        return std::to_string(e.width) + "x" + std::to_string(e.height);
    };
    throw std::invalid_argument("resolution mismatch of render target attachment (" +
                                text(resolution) + " is specified, but expected " + text(own) +
                                ")");
}

void RenderTarget::ValidateMipResolution(const Texture& texture, uint32_t mipLevel) const {
    const Extent3D extent = texture.GetMipExtent(mipLevel);
    ValidateResolution({extent.width, extent.height});
}

}  // namespace KGL
