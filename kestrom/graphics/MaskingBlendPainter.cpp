/*
 * Multiplies a texture by the red channel of a mask, or by one minus it for a hollow cut.
 */
#include "kestrom/graphics/MaskingBlendPainter.h"

namespace duzevuzuve {

MaskingBlendPainter::MaskingBlendPainter() {
    uniforms_.addUniformValue("tex", &tex_);
    uniforms_.addUniformValue("mask", &mask_);
    addSwitch("hollow_out", &hollow_out);
}

ShaderProgramCreateInfo MaskingBlendPainter::getShaderProgramCreateInfo() {
    ShaderProgramCreateInfo info = ByPassBasePainter::getShaderProgramCreateInfo();
    // These factors expect premultiplied colours. filterColor scales alpha together with the
    // colour, so a premultiplied texture stays so after masking.
    info.extraRenderStates = {blendState(KGL::BlendOp::One, KGL::BlendOp::InvSrcAlpha)};
    return info;
}

std::string MaskingBlendPainter::getShaderFilterColor() const {
    return R"(
uniform sampler2D tex;
uniform sampler2D mask;

vec4 filterColor(vec2 tuv) {
    float shown = texture2D(mask, tuv).r;
    return texture2D(tex, tuv) * (hollow_out == 1 ? 1.0 - shown : shown);
}
)";
}

}  // namespace duzevuzuve
