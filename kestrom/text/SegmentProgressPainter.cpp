#include "kestrom/text/SegmentProgressPainter.h"

namespace duzevuzuve {

SegmentProgressPainter::SegmentProgressPainter() {
    uniforms_.addUniformValue("center", &center);
    uniforms_.addUniformValue("size", &size);
    uniforms_.addUniformValue("progress", &progress);
    uniforms_.addUniformValue("fillColor", &fillColor);
    uniforms_.addUniformValue("bgColor", &bgColor);
    uniforms_.addUniformValue("cornerRadius", &cornerRadius);
    uniforms_.addUniformValue("aspect", &aspect);
    uniforms_.addUniformValue("pixel", &pixel);
}

std::string SegmentProgressPainter::getShaderFilterColor() const {
    return R"(
uniform vec2 center;
uniform vec2 size;
uniform float progress;
uniform vec4 fillColor;
uniform vec4 bgColor;
uniform float cornerRadius;
uniform float aspect;
uniform float pixel;

vec4 filterColor(vec2 tuv) {
    vec2 p = tuv * 2.0 - 1.0 - center;
    vec2 proportions = vec2(aspect, 1.0);
    float radius = cornerRadius * size.y;
    vec2 q = abs(p) * proportions - size * proportions + radius;
    float depth = radius - length(max(q, 0.0)) - min(max(q.x, q.y), 0.0);
    // Half of a pixel at each end lies beside the bar.
    float place = 0.5 + 0.5 * clamp(p.x / size.x, -1.0, 1.0);
    vec4 color = place < progress || progress >= 1.0 ? fillColor : bgColor;
    return multiplied(color) * clamp(depth / pixel + 0.5, 0.0, 1.0);
}
)";
}

ShaderProgramCreateInfo SegmentProgressPainter::getShaderProgramCreateInfo() {
    ShaderProgramCreateInfo info = ByPassBasePainter::getShaderProgramCreateInfo();
    info.renderState = blendState(KGL::BlendOp::One, KGL::BlendOp::InvSrcAlpha);
    return info;
}

}  // namespace duzevuzuve
