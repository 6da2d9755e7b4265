#pragma once

#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

// Brings a texture that another renderer drew in this OpenGL context, such as a text, into a
// target of the engine's. The texture stays the other renderer's.
class SkiaOpenGLTexture : public KGLDrawCallback {
public:
    SkiaOpenGLTexture(uint32_t openglTextureId, bool mirror, bool flip)
        : openglTextureId_(openglTextureId), layout_{.flip = flip, .mirror = mirror} {}

    void renderToTarget(Graphic* graphic, KGLRenderTarget* target);
    // Makes the target where there is none yet; a side of 0 is that of a 1920 x 1080 picture.
    std::shared_ptr<KGLRenderTarget> renderToKGL(Graphic* graphic,
                                                 std::shared_ptr<KGLRenderTarget> target,
                                                 uint32_t width, uint32_t height);

    void bindTextures(KGL::CommandBuffer* commands, KGLShaderProgram* program, int firstSlot,
                      bool bind) override;

private:
    const uint32_t openglTextureId_;
    const TextureLayout layout_;
};

}  // namespace duzevuzuve
