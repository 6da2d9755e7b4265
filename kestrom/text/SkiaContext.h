#pragma once

#include <memory>

#include "kestrom/graphics/KGLGraphic.h"
#include "skia/core/SkImage.h"
#include "skia/core/SkSurface.h"
#include "skia/gpu/GrDirectContext.h"

namespace duzevuzuve {

// A colour of the engine's, which may lie beyond what can be shown.
inline SkColor4f toSkia(const Eigen::Vector4f& color) {
    const Eigen::Vector4f valid = color.cwiseMax(0).cwiseMin(1);
    return {valid.x(), valid.y(), valid.z(), valid.w()};
}

// Lets Skia draw for one output device, in the same OpenGL context as the engine. There is one for
// each: graphic->getExtension<SkiaContext>(). Skia keeps its shaders and glyphs in it.
class SkiaContext : public std::enable_shared_from_this<SkiaContext> {
public:
    explicit SkiaContext(std::shared_ptr<KGLGraphic> graphic);
    SkiaContext(std::shared_ptr<KGLGraphic> graphic, bool onGpu);
    ~SkiaContext();
    SkiaContext(const SkiaContext&) = delete;
    SkiaContext& operator=(const SkiaContext&) = delete;

    // Everything that Skia does on the GPU belongs in here, also the last release of a surface or a
    // picture. What was drawn can be used afterwards; the engine finds OpenGL as it left it.
    template <class Draw>
    void run(Draw&& draw) {
        if (!context_) return;
        context_->resetContext();
        draw();
        context_->flushAndSubmit();
        graphic_->takeContextBack();
    }

    // To be called inside run(), as are the functions below. Null when there is no room. Edges are
    // smoothed with 4 samples a pixel where the GPU can. Where the driver has no GPU, Skia draws in
    // memory: its own code for the CPU is about twenty times as fast.
    sk_sp<SkSurface> createSurface(int width, int height);

    // A picture of the engine's to draw with, while its texture stays as it is.
    sk_sp<SkImage> wrapTexture(uint32_t openglTextureId, int width, int height);
    // What was drawn on a surface, as a texture. To be let go before more is drawn there, or that
    // copies it.
    sk_sp<SkImage> makeTexture(SkSurface& surface);
    // Its name in OpenGL, for SkiaOpenGLTexture; 0 without a picture.
    static uint32_t getTextureId(const SkImage* texture);

private:
    const std::shared_ptr<KGLGraphic> graphic_;
    const bool onGpu_;
    sk_sp<GrDirectContext> context_;
};

}  // namespace duzevuzuve
