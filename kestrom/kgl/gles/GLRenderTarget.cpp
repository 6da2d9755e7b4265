/*
 * Sets up framebuffers for drawing into textures and copies multi-sampled drawings over to them.
 * With one sample, framebuffer_ holds the textures and any depth or stencil buffer of the target's
 * own, and is drawn into directly. With more, sampledFramebuffer_ is drawn into: it has a
 * renderbuffer for each attached texture, at the same point and in the same format, and
 * BlitOntoFramebuffer copies from it to framebuffer_. The helpers that attach work on the
 * framebuffer bound last, so each Bind has to precede them.
 */
#include "kestrom/kgl/gles/GLRenderTarget.h"

#include <stdexcept>

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLTexture.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

GLRenderTarget::GLRenderTarget(RenderSystem* renderSystem, const RenderTargetDescriptor& desc)
    : RenderTarget(renderSystem),
      resolution_(desc.resolution),
      samples_(GetClampedSamples(desc.samples)),
      renderPass_(desc.renderPass) {
    // Held until the constructor is left, be it by an early return or by a throw, because the
    // binds below change the current framebuffer.
    const auto keepFramebuffer =
        GLStateManager::Get()->KeepFramebuffer(GLFramebufferTarget::Framebuffer);
    framebuffer_.Bind();
    if (desc.attachments.empty()) {
        // A framebuffer without any attachment is not complete by default, so a small colour
        // buffer stands in. It is not counted in colorAttachments_.
        AttachOwnBuffer(GL_R8, GL_COLOR_ATTACHMENT0);
        complete_ = ValidateFramebufferStatus(
            "initializing default parameters for framebuffer object (FBO) failed");
        return;
    }
    const std::vector<AttachedTexture> textures = AttachTextures(desc.attachments);
    // With several samples this waits for the second framebuffer. It must run once in either case,
    // as AddAttachment refuses a second depth-stencil buffer.
    if (samples_ == 1) AttachDepthStencilBuffers(desc.attachments);
    SetDrawBuffers();
    complete_ = ValidateFramebufferStatus("color attachment to framebuffer object (FBO) failed");
    if (samples_ == 1) return;

    sampledFramebuffer_.emplace().Bind();
    // The points were handed out by AttachTextures and are used again here, without another
    // AddAttachment that would count them twice.
    for (const auto& [point, internalFormat] : textures) AttachOwnBuffer(internalFormat, point);
    AttachDepthStencilBuffers(desc.attachments);
    SetDrawBuffers();
    complete_ &= ValidateFramebufferStatus(
        "color attachments to multi-sample framebuffer object (FBO) failed");
}

GLRenderTarget::~GLRenderTarget() {
    // Runs before the framebuffers are destroyed, since members go after the body. Without a state
    // manager there is nobody to tell.
    if (GLStateManager* manager = GLStateManager::Get())
        manager->NotifyGLRenderTargetRelease(*this);
}

std::vector<GLRenderTarget::AttachedTexture> GLRenderTarget::AttachTextures(
    const std::vector<AttachmentDescriptor>& attachments) {
    std::vector<AttachedTexture> attached;
    for (const AttachmentDescriptor& attachment : attachments) {
        if (!attachment.texture) continue;
        const auto& texture = static_cast<const GLTexture&>(*attachment.texture);
        ValidateMipResolution(texture, attachment.mipLevel);
        // The format is kept for the multi-sampled twin, because resolving samples needs equal
        // colour formats on both sides.
        attached.push_back({AddAttachment(attachment.type), texture.GetInternalFormat()});
        AttachTexture(texture, attached.back().point, attachment.mipLevel, attachment.arrayLayer);
    }
    return attached;
}

void GLRenderTarget::AttachDepthStencilBuffers(
    const std::vector<AttachmentDescriptor>& attachments) {
    for (const AttachmentDescriptor& attachment : attachments) {
        // Those with a texture have been dealt with by AttachTextures.
        if (attachment.texture) continue;
        switch (attachment.type) {
            case AttachmentType::Color:
                throw std::invalid_argument(
                    "cannot have color attachment in render target without a valid texture");
            case AttachmentType::Depth:
                AttachOwnBuffer(GL_DEPTH_COMPONENT24, AddAttachment(attachment.type));
                break;
            case AttachmentType::DepthStencil:
                AttachOwnBuffer(GL_DEPTH24_STENCIL8, AddAttachment(attachment.type));
                break;
            case AttachmentType::Stencil:
                AttachOwnBuffer(GL_STENCIL_INDEX8, AddAttachment(attachment.type));
                break;
        }
    }
}

void GLRenderTarget::AttachOwnBuffer(GLenum internalFormat, GLenum point) {
    // The reference holds until ownBuffers_ grows again, which is long enough for the line below.
    const GLRenderbuffer& buffer = ownBuffers_.emplace_back(internalFormat, resolution_, samples_);
    AttachRenderbuffer(buffer.GetID(), point);
}

GLenum GLRenderTarget::AddAttachment(AttachmentType type) {
    // The point follows from the number of colours so far: the first is given index 0, the second
    // index 1.
    if (type == AttachmentType::Color) {
        buffers_ |= GL_COLOR_BUFFER_BIT;
        return colorAttachments_.emplace_back(
            GLTypes::ToColorAttachment(uint32_t(colorAttachments_.size())));
    }
    if (buffers_ & (GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT))
        throw std::runtime_error(
            "attachment to render target failed, because render target already has a "
            "depth-stencil buffer");
    // DepthStencil passes both tests and sets both bits, while Depth and Stencil set one each.
    if (type != AttachmentType::Stencil) buffers_ |= GL_DEPTH_BUFFER_BIT;
    if (type != AttachmentType::Depth) buffers_ |= GL_STENCIL_BUFFER_BIT;
    if (type == AttachmentType::Depth) return GL_DEPTH_ATTACHMENT;
    return type == AttachmentType::Stencil ? GL_STENCIL_ATTACHMENT : GL_DEPTH_STENCIL_ATTACHMENT;
}

void GLRenderTarget::SetDrawBuffers() const {
    // Without colours one GL_NONE is passed, so that no colour buffer is written.
    static constexpr GLenum none = GL_NONE;
    if (colorAttachments_.empty())
        KGL_CHECK(glDrawBuffers(1, &none));
    else
        KGL_CHECK(glDrawBuffers(GLsizei(colorAttachments_.size()), colorAttachments_.data()));
}

GLuint GLRenderTarget::GetFramebuffer() const {
    return sampledFramebuffer_ ? sampledFramebuffer_->GetID() : framebuffer_.GetID();
}

void GLRenderTarget::BlitOntoFramebuffer() {
    if (!sampledFramebuffer_ || colorAttachments_.empty()) return;
    // The scissor of the last draw would cut the copy.
    GLStateManager& manager = *GLStateManager::Get();
    const bool scissorTest = manager.IsEnabled(GLState::ScissorTest);
    manager.Disable(GLState::ScissorTest);
    framebuffer_.Bind(GLFramebufferTarget::DrawFramebuffer);
    sampledFramebuffer_->Bind(GLFramebufferTarget::ReadFramebuffer);
    const auto width = GLint(resolution_.width), height = GLint(resolution_.height);
    // OpenGL ES wants entry i to be colour attachment i or GL_NONE. With two colours the first
    // round passes {0} and the second {GL_NONE, 1}, so each copy reaches one texture.
    std::vector<GLenum> drawBuffers(colorAttachments_.size(), GL_NONE);
    GLbitfield mask = buffers_;  // depth and stencil go along with the first colour
    for (size_t i = 0; i < colorAttachments_.size(); ++i) {
        drawBuffers[i] = colorAttachments_[i];
        KGL_CHECK(glReadBuffer(colorAttachments_[i]));
        KGL_CHECK(glDrawBuffers(GLsizei(i + 1), drawBuffers.data()));
        // Both rectangles are the same, as OpenGL ES demands when it resolves samples, and
        // GL_NEAREST is the filter that depth and stencil allow.
        KGL_CHECK(glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, mask, GL_NEAREST));
        drawBuffers[i] = GL_NONE;
        // Later rounds copy colour alone, as depth and stencil went with the first.
        mask = GL_COLOR_BUFFER_BIT;
    }
    manager.Set(GLState::ScissorTest, scissorTest);
}

}  // namespace KGL
