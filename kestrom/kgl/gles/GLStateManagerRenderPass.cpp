// How the state manager begins a render pass and clears what is drawn into.

#include "kestrom/kgl/gles/GLBlendState.h"
#include "kestrom/kgl/gles/GLDepthStencilState.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLRenderPass.h"
#include "kestrom/kgl/gles/GLRenderTarget.h"
#include "kestrom/kgl/gles/GLStateManager.h"

namespace KGL {

// A clear heeds the write masks of the last draw: this opens those it needs, and gives them back
// to the bound states at the end.
class GLStateManager::WriteMasks {
public:
    explicit WriteMasks(GLStateManager& manager) : manager_(manager) {}

    // Several attachments may ask for the same mask in one clear; the flag lets the GL call go out
    // once and tells the destructor that there is something to give back.
    void OpenColor() {
        if (!color_) KGL_CHECK(glColorMask(1, 1, 1, 1));
        color_ = true;
    }
    void OpenDepth() {
        // Saved on the first call only: a second one would find the true that the first has set,
        // and the destructor would then leave depth writes on for a state that had them off.
        if (!depth_) savedDepthMask_ = manager_.depthMask_;
        depth_ = true;
        manager_.SetDepthMask(true);
    }
    void OpenStencil() {
        if (!stencil_) KGL_CHECK(glStencilMask(~0u));
        stencil_ = true;
    }

    // Depth goes back to the saved value. Stencil and colour masks are taken from the bound states
    // instead, so with no such state bound they stay open.
    ~WriteMasks() {
        if (depth_) manager_.SetDepthMask(savedDepthMask_);
        if (stencil_ && manager_.depthStencilState_)
            manager_.depthStencilState_->BindStencilWriteMaskOnly();
        if (color_ && manager_.blendState_) manager_.blendState_->BindColorMaskOnly();
    }

    // Fills the depth and stencil buffers that the flags name.
    void ClearDepthStencil(uint32_t clearFlags, const ClearValue& value) {
        const GLint stencil = GLint(value.stencil);
        if (clearFlags & ClearFlags::Depth) OpenDepth();
        if (clearFlags & ClearFlags::Stencil) OpenStencil();
        // A buffer with both parts is filled by one call that takes depth and stencil together;
        // with neither flag set nothing is cleared.
        if ((clearFlags & ClearFlags::DepthStencil) == ClearFlags::DepthStencil)
            KGL_CHECK(glClearBufferfi(GL_DEPTH_STENCIL, 0, value.depth, stencil));
        else if (clearFlags & ClearFlags::Depth)
            KGL_CHECK(glClearBufferfv(GL_DEPTH, 0, &value.depth));
        else if (clearFlags & ClearFlags::Stencil)
            KGL_CHECK(glClearBufferiv(GL_STENCIL, 0, &stencil));
    }
    void ClearColor(GLint attachment, const ClearValue& value) {
        OpenColor();
        KGL_CHECK(glClearBufferfv(GL_COLOR, attachment, value.color.Ptr()));
    }

private:
    GLStateManager& manager_;
    bool color_ = false;
    bool depth_ = false;
    bool stencil_ = false;
    bool savedDepthMask_ = true;
};

void GLStateManager::BindRenderPass(RenderTarget& target, const GLRenderPass* renderPass,
                                    std::span<const ClearValue> clearValues,
                                    const ClearValue& defaultValue) {
    // The old target gets its blit while renderTarget_ still names it and before another
    // framebuffer is bound.
    if (renderTarget_) renderTarget_->BlitOntoFramebuffer();
    // Null stands for the default framebuffer. The cast relies on every target that is no render
    // context being a GLRenderTarget.
    auto* next = target.IsRenderContext() ? nullptr : static_cast<GLRenderTarget*>(&target);
    renderTarget_ = next;
    BindFramebuffer(GLFramebufferTarget::Framebuffer,
                    next ? next->GetFramebuffer() : defaultFramebuffer_);
    renderTargetHeight_ = int(target.GetResolution().height);
    // Has to follow BindFramebuffer(), since a clear fills whatever is bound for drawing.
    if (renderPass) ClearAttachmentsWithRenderPass(*renderPass, clearValues, defaultValue);
}

void GLStateManager::Clear(uint32_t clearFlags) {
    WriteMasks masks(*this);
    GLbitfield mask = 0;
    if (clearFlags & ClearFlags::Color) {
        masks.OpenColor();
        mask |= GL_COLOR_BUFFER_BIT;
    }
    if (clearFlags & ClearFlags::Depth) {
        masks.OpenDepth();
        mask |= GL_DEPTH_BUFFER_BIT;
    }
    if (clearFlags & ClearFlags::Stencil) {
        masks.OpenStencil();
        mask |= GL_STENCIL_BUFFER_BIT;
    }
    // Fills with the clear values already set in the context; the masks are put back after it,
    // when `masks` goes out of scope.
    KGL_CHECK(glClear(mask));
}

void GLStateManager::ClearBuffers(std::span<const AttachmentClear> attachments) {
    WriteMasks masks(*this);
    for (const AttachmentClear& clear : attachments) {
        if (clear.flags & ClearFlags::Color)
            masks.ClearColor(GLint(clear.colorAttachment), clear.clearValue);
        else
            masks.ClearDepthStencil(clear.flags, clear.clearValue);
    }
}

void GLStateManager::ClearAttachmentsWithRenderPass(const GLRenderPass& renderPass,
                                                    std::span<const ClearValue> clearValues,
                                                    const ClearValue& defaultValue) {
    WriteMasks masks(*this);
    size_t used = 0;
    // Values are handed out in order of use, the colours first and then one for depth and stencil
    // together. With two colour attachments and depth but only two values, the colours get values
    // 0 and 1 and depth gets defaultValue.
    const auto nextValue = [&]() -> const ClearValue& {
        return used < clearValues.size() ? clearValues[used++] : defaultValue;
    };
    for (uint8_t attachment : renderPass.GetClearColorAttachments())
        masks.ClearColor(attachment, nextValue());
    if (renderPass.GetClearFlags() & ClearFlags::DepthStencil)
        masks.ClearDepthStencil(renderPass.GetClearFlags(), nextValue());
}

}  // namespace KGL
