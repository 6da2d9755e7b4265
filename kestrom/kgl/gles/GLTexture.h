#pragma once

#include <GLES3/gl32.h>

#include <optional>

#include "kestrom/kgl/ImageDescriptor.h"
#include "kestrom/kgl/Texture.h"
#include "kestrom/kgl/gles/GL2XSampler.h"
#include "kestrom/kgl/gles/GLStateManager.h"

namespace KGL {

// A texture, or a renderbuffer when it can only ever be drawn into. Pixels are kept in RGBA order
// whatever the format's order is, and alpha-only pixels in the red channel.
class GLTexture : public Texture {
public:
    // Without an image, float and depth formats hold the descriptor's clear value.
    GLTexture(RenderSystem* renderSystem, const TextureDescriptor& desc,
              const SrcImageDescriptor* image);
    ~GLTexture() override;

    // Rows from one layer to the next: `imageHeight`, or as many as the region has.
    void TextureSubImage(const TextureRegion& region, const SrcImageDescriptor& image,
                         uint32_t imageHeight = 0);
    // Strides are in texels, 0 for packed ones.
    void CopyImageFromBuffer(const TextureRegion& region, GLuint buffer, uint64_t offset,
                             uint32_t rowLength, uint32_t imageHeight);
    void CopyImageSubData(uint32_t level, const Offset3D& offset, const GLTexture& source,
                          uint32_t sourceLevel, const Offset3D& sourceOffset,
                          const Extent3D& extent);
    [[noreturn]] void GetTextureSubImage() const;
    void GenerateMips();                                       // the whole chain
    void GenerateMips(const TextureSubresource& subresource);  // from its base level on
    // Applies what the texture doesn't carry yet.
    void BindTexParameters(const GL2XSampler& sampler);

    TextureDescriptor GetDesc() const override { return desc_; }
    Format GetFormat() const override { return desc_.format; }
    Extent3D GetMipExtent(uint32_t mipLevel) const override;

    GLuint GetID() const { return id_; }
    bool IsRenderbuffer() const { return renderbuffer_; }
    GLTextureTarget GetTarget() const { return target_; }
    GLenum GetGLTarget() const;
    GLenum GetInternalFormat() const { return internalFormat_; }

private:
    GLTexture(RenderSystem* renderSystem, const TextureDescriptor& desc);
    void AllocTextureStorage(const SrcImageDescriptor* image);
    void WriteWhole(const SrcImageDescriptor& image);
    void SetSampling();
    GLenum GetImageTarget(uint32_t arrayLayer) const;
    bool IsVolume() const;  // has more than one image in a mip level

    TextureDescriptor desc_;
    GLenum internalFormat_;
    bool renderbuffer_;
    GLTextureTarget target_ = GLTextureTarget::Texture2D;
    GLuint id_ = 0;
    std::optional<GL2XSamplerState> appliedSampler_;
};

}  // namespace KGL
