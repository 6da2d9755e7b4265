#include "kestrom/graphics/StandardPainter.h"

#include <algorithm>

namespace duzevuzuve {

StandardPainter::StandardPainter() {
    uniforms_.addUniformValue("tex", &tex_);
    addSwitch("bgr", &bgr);
    addSwitch("texPremultied", &texPremultied);
    uniforms_.addUniformValue("alpha", &alpha);
    uniforms_.addUniformValue("edge", &edge_);
    addSwitch("edgeEnable", &edgeEnable_);
}

float StandardPainter::calcEdge(const Eigen::Matrix4f& mvp, KGL::Extent2D target) {
    const double width = mvp.col(0).head<2>().norm() * target.width;
    const double height = mvp.col(1).head<2>().norm() * target.height;
    return float(std::max(2.0 / std::max(std::min(width, height), 200.0), 0.002));
}

void StandardPainter::resetUniforms() {
    MVPBasePainter::resetUniforms();
    bgr = 0;
    texPremultied = 0;
    alpha = 1.f;
    smooth = true;
    setEdge(false, 0.005f);
}

ShaderProgramCreateInfo StandardPainter::getShaderProgramCreateInfo() {
    using KGL::BlendOp;
    ShaderProgramCreateInfo info = MVPBasePainter::getShaderProgramCreateInfo();
    info.extraRenderStates = {blendState(BlendOp::One, BlendOp::InvSrcAlpha),
                              blendState(BlendOp::One, BlendOp::One),
                              blendState(BlendOp::DstColor, BlendOp::InvSrcAlpha)};
    return info;
}

std::string StandardPainter::getShaderFilterColor() const {
    return R"(
uniform sampler2D tex;
uniform float alpha;
uniform float edge;

vec4 filterColor(vec2 tuv) {
    vec4 color = texture2D(tex, tuv);
    if (texPremultied == 0) color.rgb *= color.a;
    color *= alpha;
    if (edgeEnable == 1) {
        vec2 inside = min(tuv, 1.0 - tuv);
        color *= clamp(min(inside.x, inside.y) / edge, 0.0, 1.0);
    }
    return bgr == 1 ? color.bgra : color;
}
)";
}

}  // namespace duzevuzuve
