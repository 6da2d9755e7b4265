/*
 * Blurs a picture by drawing it through ever smaller targets and back up with one small tent
 * filter. render() first makes sure the levels fit the input, then chains calls of pass(), each
 * reading what the one before has drawn. The shader belongs to the graphic and is shared, while
 * the uniforms and levels belong to each effect.
 */
#include "kestrom/graphics/DualBlur.h"

#include <algorithm>

#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/Graphic.h"

namespace duzevuzuve {

// The tent [1 2 1] / 4 in both directions around any point of the texture. Between texel centres
// that is four texels in a row with the weights (1-t, 2-t, 1+t, t) / 4; the sampler itself mixes
// neighbours, so two fetches a direction do.
const char DualBlurPainter::kFilter[] = R"(
uniform vec2 texel;

vec4 tent(sampler2D tex, vec2 uv) {
    vec2 place = uv / texel - 0.5;
    vec2 t = fract(place);
    vec2 center = floor(place) + 0.5;
    vec2 a = (center - 1.0 + (2.0 - t) / (3.0 - 2.0 * t)) * texel;
    vec2 b = (center + 1.0 + t / (1.0 + 2.0 * t)) * texel;
    vec2 share = (1.0 + 2.0 * t) / 4.0;
    return mix(mix(texture2D(tex, a), texture2D(tex, vec2(b.x, a.y)), share.x),
               mix(texture2D(tex, vec2(a.x, b.y)), texture2D(tex, b), share.x), share.y);
}
)";

// The precision must come before the filter, since GLSL ES has no default for floats in fragment
// programs.
DualBlurPainter::DualBlurPainter()
    : FullFramePainter(std::string("precision highp float;") + kFilter + R"(
uniform sampler2D tex;
varying vec2 uv;

void main() { gl_FragColor = tent(tex, uv); }
)") {}

DualBlurEffect::DualBlurEffect() {
    // The uniforms are registered by address; pass() then only changes texel_ before it draws.
    uniforms_.addUniformValue("tex", &tex_);
    uniforms_.addUniformValue("texel", &texel_);
}

void DualBlurEffect::pass(Graphic* graphic, KGLTexture* input, KGLRenderTarget* target) {
    // Of the input, not the target: the tent is measured in the texels that are read.
    texel_ = Eigen::Vector2f(1.f / input->size.width, 1.f / input->size.height);
    graphic->getDualBlurPainter()->draw(graphic->getStandardVertexBuffer(), &uniforms_, input,
                                        target, nullptr, 0);
}

void DualBlurEffect::render(Graphic* graphic, KGLTexture* input, KGLRenderTarget* target) {
    prepareLevels(graphic, input->size);

    KGLTexture* source = input;
    auto drawTo = [&](KGLRenderTarget* next) {
        pass(graphic, source, next);
        source = next->colorTexture.get();
    };

    for (const auto& level : levels_) drawTo(level.get());
    // Going up overwrites levels whose smaller successor is already drawn. Three levels are drawn
    // in the order 0, 1, 2, 1, 0, then the target: six passes.
    for (int i = int(levels_.size()) - 2; i >= 0; --i) drawTo(levels_[i].get());
    // Without levels the source is still the input. If that is the target's own texture, drawing
    // would read what it writes, and the picture is already in place.
    if (source != target->colorTexture.get()) drawTo(target);
}

void DualBlurEffect::prepareLevels(Graphic* graphic, KGL::Extent2D inputSize) {
    const size_t count = std::max(blurLevel, 0);
    // Targets are costly to make, so they are kept while size and count stay the same.
    if (inputSize == inputSize_ && levels_.size() == count) return;
    inputSize_ = inputSize;
    levels_.clear();
    KGL::Extent2D size = inputSize;
    while (levels_.size() < count) {
        size = limitMinSize({size.width / 2, size.height / 2}, 32);
        levels_.push_back(graphic->getKGLGraphic()->createRenderTarget(size));
    }
}

}  // namespace duzevuzuve
