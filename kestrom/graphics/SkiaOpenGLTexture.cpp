/*
 * Draws a foreign OpenGL texture through the engine's standard painter. renderToKGL() finds or
 * makes the target, renderToTarget() starts the draw with this object as its callback, and
 * bindTextures() puts the texture in its slot.
 */
#include "kestrom/graphics/SkiaOpenGLTexture.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/kgl/gles/GLStateManager.h"

namespace duzevuzuve {

void SkiaOpenGLTexture::bindTextures(KGL::CommandBuffer* commands, KGLShaderProgram*, int firstSlot,
                                     bool bind) {
    if (bind) {
        // There is only a bare OpenGL id here and no KGL texture, so the state manager binds it
        // directly.
        KGL::GLStateManager& manager = *KGL::GLStateManager::Get();
        manager.ActiveTexture(firstSlot);
        manager.BindTexture(KGL::GLTextureTarget::Texture2D, openglTextureId_);
    } else {
        commands->ResetResourceSlots(KGL::ResourceType::Texture, firstSlot, 1,
                                     KGL::BindFlags::Sampled);
    }
}

void SkiaOpenGLTexture::renderToTarget(Graphic* graphic, KGLRenderTarget* target) {
    StandardPainter* painter = graphic->getStandardPainter();
    // The painter belongs to the graphic and may hold values of an earlier draw.
    painter->resetUniforms();
    painter->texPremultied = 1;
    painter->draw({.vertexBuffer = graphic->getStandardVertexBuffer(layout_), .callback = this},
                  target, nullptr, 0);
}

std::shared_ptr<KGLRenderTarget> SkiaOpenGLTexture::renderToKGL(
    Graphic* graphic, std::shared_ptr<KGLRenderTarget> target, uint32_t width, uint32_t height) {
    // Each side is replaced on its own, so 0 x 600 becomes 1920 x 600. The sizes matter only for a
    // new target; a given one keeps its own.
    if (width == 0) {
        av_log(nullptr, AV_LOG_INFO, "SkiaOpenGLTexture::renderToKGL dataWdith is %u \n", width);
        width = 1920;
    }
    if (height == 0) {
        av_log(nullptr, AV_LOG_INFO, "SkiaOpenGLTexture::renderToKGL dataHeight is %u\n", height);
        height = 1080;
    }
    if (!target) target = graphic->getKGLGraphic()->createRenderTarget({width, height});
    // Null is returned if no target could be created.
    if (target) renderToTarget(graphic, target.get());
    return target;
}

}  // namespace duzevuzuve
