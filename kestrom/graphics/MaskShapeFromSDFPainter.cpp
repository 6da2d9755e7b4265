/*
 * Turns a texture of stored distances into a mask by thresholding around one half, with a ramp as
 * wide as the feathering. The shader does its own bilinear filtering between four fetched texels.
 */
#include "kestrom/graphics/MaskShapeFromSDFPainter.h"

#include <algorithm>

namespace duzevuzuve {

MaskShapeFromSDFPainter::MaskShapeFromSDFPainter() {
    uniforms_.addUniformValue("tex", &tex_);
    uniforms_.addUniformValue("feathering", &feathering_);
}

void MaskShapeFromSDFPainter::setFeathering(float feathering) {
    // Halved because the ramp reaches this far to both sides of 0.5: 0.2 becomes 0.1, a ramp from
    // 0.4 to 0.6.
    feathering_ = std::clamp(feathering, 0.f, 1.f) * 0.5f;
}

// The picture's first row is its top.
std::string MaskShapeFromSDFPainter::getShaderUVTransform() const {
    return "vec2 uvTransform(vec2 iuv) { return vec2(iuv.x, 1.0 - iuv.y); }\n";
}

// Taking 0.5 off puts texel centres on whole numbers: 4 texels wide, a tuv.x of 0.5 gives 1.5,
// midway between texels 1 and 2.
std::string MaskShapeFromSDFPainter::getShaderFilterColor() const {
    // Integer textures aren't filtered by the GPU.
    return R"(
uniform highp usampler2D tex;
uniform float feathering;

float texel(ivec2 at) {
    return float(texelFetch(tex, clamp(at, ivec2(0), textureSize(tex, 0) - 1), 0).r) / 65535.0;
}

vec4 filterColor(vec2 tuv) {
    vec2 at = tuv * vec2(textureSize(tex, 0)) - 0.5;
    ivec2 first = ivec2(floor(at));
    vec2 part = at - floor(at);
    float near = mix(texel(first), texel(first + ivec2(1, 0)), part.x);
    float far = mix(texel(first + ivec2(0, 1)), texel(first + ivec2(1, 1)), part.x);
    float soft = max(feathering, 0.0001);
    return vec4(smoothstep(0.5 - soft, 0.5 + soft, mix(near, far, part.y)));
}
)";
}

}  // namespace duzevuzuve
