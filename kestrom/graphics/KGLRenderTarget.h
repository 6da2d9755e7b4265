#pragma once

#include "kestrom/graphics/KGLTexture.h"
#include "kestrom/kgl/RenderTarget.h"

namespace duzevuzuve {

// A picture that can be drawn into, its colours multiplied by alpha. Made by
// KGLGraphic::createRenderTarget.
class KGLRenderTarget {
public:
    // For code that finds the target by its number and draws into it now.
    uint32_t getUniqueID() {
        colorTexture->prepareForDrawing();
        return uniqueIDOf(renderTarget);
    }

    std::shared_ptr<KGLTexture> colorTexture;
    KGLOwned<KGL::Texture> depthTexture;
    KGLOwned<KGL::RenderTarget> renderTarget;
    KGL::Extent2D size;
};

}  // namespace duzevuzuve
