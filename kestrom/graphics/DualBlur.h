#pragma once

#include <memory>
#include <vector>

#include "kestrom/graphics/FullFramePainter.h"
#include "kestrom/graphics/KGLRenderTarget.h"

namespace duzevuzuve {

class Graphic;

// One pass of a small tent filter; shared by all blurs of a graphic.
class DualBlurPainter : public FullFramePainter {
public:
    // The filter itself for other painters: a uniform texel, its size in texture coordinates, and
    // "vec4 tent(sampler2D tex, vec2 uv)".
    static const char kFilter[];

    DualBlurPainter();
};

// A wide, cheap blur: the picture is halved level by level, then enlarged again the same way.
class DualBlurEffect {
public:
    DualBlurEffect();
    DualBlurEffect(const DualBlurEffect&) = delete;
    DualBlurEffect& operator=(const DualBlurEffect&) = delete;

    void render(Graphic* graphic, KGLTexture* input, KGLRenderTarget* target);
    // A single pass. It leaves nothing of a picture out whose size it halves.
    void pass(Graphic* graphic, KGLTexture* input, KGLRenderTarget* target);

    int blurLevel = 1;  // how often the size is halved

private:
    void prepareLevels(Graphic* graphic, KGL::Extent2D inputSize);

    UniformVariableArray uniforms_;
    UniformSampler tex_;
    UniformFloat2 texel_;  // its size in texture coordinates
    KGL::Extent2D inputSize_;
    std::vector<std::shared_ptr<KGLRenderTarget>> levels_;
};

}  // namespace duzevuzuve
