#pragma once

#include <memory>

#include "kestrom/graphics/KGLGraphic.h"
#include "skia/core/SkSurface.h"
#include "skia/gpu/GrDirectContext.h"

namespace duzevuzuve {

// Lets Skia draw on the GPU of one output device, in the same OpenGL context as the engine. There
// is one for each: graphic->getExtension<SkiaContext>(). Skia keeps its shaders and glyphs in it.
class SkiaContext : public std::enable_shared_from_this<SkiaContext> {
public:
    explicit SkiaContext(std::shared_ptr<KGLGraphic> graphic);
    ~SkiaContext();
    SkiaContext(const SkiaContext&) = delete;
    SkiaContext& operator=(const SkiaContext&) = delete;

    // Everything that Skia does on the GPU belongs in here, also the last release of a surface.
    // What was drawn can be used afterwards; the engine finds OpenGL as it left it.
    template <class Draw>
    void run(Draw&& draw) {
        if (!context_) return;
        context_->resetContext();
        draw();
        context_->flushAndSubmit();
        graphic_->takeContextBack();
    }

    // To be called inside run(), as are the functions below. Edges are smoothed with 4 samples a
    // pixel where the GPU can. Null when it has no room or Skia can't use this GPU.
    sk_sp<SkSurface> createSurface(int width, int height);

    // The name in OpenGL of what was drawn, for SkiaOpenGLTexture; 0 without a surface. The surface
    // owns it.
    static uint32_t getSurfaceTextureId(SkSurface* surface);

private:
    const std::shared_ptr<KGLGraphic> graphic_;
    sk_sp<GrDirectContext> context_;
};

}  // namespace duzevuzuve
