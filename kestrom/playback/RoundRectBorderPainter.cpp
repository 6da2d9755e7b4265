/*
 * Covers a picture's corners with a colour: a shader filter measures the distance to a rounded
 * rectangle and fills what lies outside. The uniforms are registered by address, so setting a
 * member's value before a draw is enough.
 */
#include "kestrom/playback/RoundRectBorderPainter.h"

namespace duzevuzuve {

RoundRectBorderPainter::RoundRectBorderPainter() {
    uniforms_.addUniformValue("cornerRadius", &cornerRadius);
    uniforms_.addUniformValue("feathering", &feathering);
    uniforms_.addUniformValue("aspect", &aspect);
    uniforms_.addUniformValue("bgColor", &bgColor);
}

std::string RoundRectBorderPainter::getShaderFilterColor() const {
    // Scaling x by the aspect keeps the corners circular. The alpha of bgColor isn't used.
    return R"(
uniform float cornerRadius;
uniform float feathering;
uniform float aspect;
uniform vec4 bgColor;

float rect_shape(vec2 p) {
    float radius = aspect < 1.0 ? cornerRadius * aspect : cornerRadius;
    vec2 q = abs(p) - vec2(aspect, 1.0) + radius;
    float dist = min(max(q.x, q.y), 0.0) + length(max(q, 0.0)) - radius;
    return smoothstep(-feathering, feathering, -dist);
}

vec4 filterColor(vec2 tuv) {
    vec2 p = tuv * 2.0 - 1.0;
    p.x *= aspect;
    return vec4(bgColor.rgb, 1.0) * (1.0 - rect_shape(p));
}
)";
}

ShaderProgramCreateInfo RoundRectBorderPainter::getShaderProgramCreateInfo() {
    ShaderProgramCreateInfo info = ByPassBasePainter::getShaderProgramCreateInfo();
    // The filter's colour is already multiplied by its coverage, hence One for the source. Inside
    // the rectangle it is zero and the picture stays.
    info.renderState = blendState(KGL::BlendOp::One, KGL::BlendOp::InvSrcAlpha);
    return info;
}

}  // namespace duzevuzuve
