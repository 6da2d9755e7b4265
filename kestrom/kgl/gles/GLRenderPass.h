/*
 * Boils a render pass description down to clear flags and a list of the color attachments to
 * clear. The constructor works everything out without an OpenGL call, and afterwards the values
 * are only read.
 */
#pragma once

#include <array>
#include <span>

#include "kestrom/kgl/RenderPass.h"
#include "kestrom/kgl/ResourceFlags.h"

namespace KGL {

// What the pass clears, in the form in which drawing begins.
class GLRenderPass : public RenderPass {
public:
    GLRenderPass(RenderSystem* renderSystem, const RenderPassDescriptor& desc)
        : RenderPass(renderSystem), numColorAttachments_(uint32_t(desc.colorAttachments.size())) {
        // The count says how many entries of clearColors_ are in use; a single one is enough to
        // set the Color flag.
        numClearColors_ =
            FillClearColorAttachmentIndices(kMaxColorAttachments, clearColors_.data(), desc);
        if (numClearColors_ > 0) clearFlags_ |= ClearFlags::Color;
        if (desc.depthAttachment.loadOp == AttachmentLoadOp::Clear)
            clearFlags_ |= ClearFlags::Depth;
        if (desc.stencilAttachment.loadOp == AttachmentLoadOp::Clear)
            clearFlags_ |= ClearFlags::Stencil;
    }

    uint32_t GetNumColorAttachments() const { return numColorAttachments_; }
    uint32_t GetClearFlags() const { return clearFlags_; }
    std::span<const uint8_t> GetClearColorAttachments() const {
        // Covers just the entries in use and points into this object, so it must not outlive the
        // render pass.
        return {clearColors_.data(), numClearColors_};
    }

private:
    // Counts attachments whether cleared or not, as GLGraphicsPSO needs the full number for its
    // blend state.
    uint32_t numColorAttachments_;
    uint32_t clearFlags_ = 0;
    uint32_t numClearColors_ = 0;
    std::array<uint8_t, kMaxColorAttachments> clearColors_{};
};

}  // namespace KGL
