/*
 * Feeds one texture shader with switches and uniforms registered once by address, so later changes
 * to the members need no new registration. filterColor turns every texel into premultiplied
 * colour, then applies alpha and the edge fade. smoothEdges takes its fade width from calcEdge,
 * while resetUniforms turns the fade off.
 */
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

// A quad filling a 1000 by 500 target gives min 500 and 2 / 500 = 0.004. The bounds keep the
// result between 0.002 and 0.01.
float StandardPainter::calcEdge(const Eigen::Matrix4f& mvp, KGL::Extent2D target) {
    const double width = mvp.col(0).head<2>().norm() * target.width;
    const double height = mvp.col(1).head<2>().norm() * target.height;
    return float(std::max(2.0 / std::max(std::min(width, height), 200.0), 0.002));
}

void StandardPainter::smoothEdges(const Eigen::Matrix4f& mvp, KGL::Extent2D target) {
    constexpr float kNear = 1e-3f, kSharp = 1e-6f;
    Eigen::Vector2f edge = Eigen::Vector2f::Constant(calcEdge(mvp, target));
    for (int side = 0; side < 2; ++side) {
        const Eigen::Array2f half = mvp.col(side).head<2>().array().abs();
        const Eigen::Array2f reach = half - mvp.col(3).head<2>().array().abs();
        const bool straight = half.minCoeff() < kNear;
        // Both ends of this axis reach the target's borders. The width stays above zero because
        // the shader divides by it.
        if (straight && reach.maxCoeff() > 1 - kNear) edge[side] = kSharp;
    }
    edgeEnable_ = 1;
    edge_ = edge;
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
    // getGsoIndex uses the blend state's number as index, so this order must match
    // PipelineBlendState.
    info.extraRenderStates = {blendState(BlendOp::One, BlendOp::InvSrcAlpha),
                              blendState(BlendOp::One, BlendOp::One),
                              blendState(BlendOp::DstColor, BlendOp::InvSrcAlpha)};
    return info;
}

std::string StandardPainter::getShaderFilterColor() const {
    return R"(
uniform sampler2D tex;
uniform float alpha;
uniform vec2 edge;

vec4 filterColor(vec2 tuv) {
    vec4 color = texture2D(tex, tuv);
    if (texPremultied == 0) color.rgb *= color.a;
    color *= alpha;
    if (edgeEnable == 1) {
        vec2 inside = min(tuv, 1.0 - tuv) / edge;
        color *= clamp(min(inside.x, inside.y), 0.0, 1.0);
    }
    return bgr == 1 ? color.bgra : color;
}
)";
}

}  // namespace duzevuzuve
