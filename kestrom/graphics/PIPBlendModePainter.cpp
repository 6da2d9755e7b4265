/*
 * Draws an overlay onto a target with a choice of blend modes that fixed-function blending can't
 * all express, so the shader has to read the colour underneath. It gets that either straight from
 * the framebuffer or from a copy, which getUnderlay makes and which the caller has to fetch before
 * the draw. The chosen mode yields a colour, and ordinary blending then mixes it in by the
 * overlay's alpha.
 */
#include "kestrom/graphics/PIPBlendModePainter.h"

#include "kestrom/graphics/KGLGraphic.h"

namespace duzevuzuve {
namespace {

constexpr char kFramebufferFetch[] = R"(
#ifdef GL_ARM_shader_framebuffer_fetch
#extension GL_ARM_shader_framebuffer_fetch : require
#define PIP_BASE_COLOR gl_LastFragColorARM
#else
#extension GL_EXT_shader_framebuffer_fetch : require
#define PIP_BASE_COLOR gl_LastFragData[0]
#endif
)";

// gl_FragCoord counts pixels from the target's corner, so the lookup doesn't depend on the quad's
// matrix or uv.
constexpr char kCopyOfTarget[] = R"(
uniform sampler2D under;
uniform highp vec2 underTexel;
#define PIP_BASE_COLOR texture2D(under, gl_FragCoord.xy * underTexel)
)";

}  // namespace

PIPBlendModePainter::PIPBlendModePainter(bool framebufferFetch)
    : framebufferFetch_(framebufferFetch) {
    uniforms_.addUniformValue("tex", &tex_);
    addSwitch("blendType", &blendType);
    uniforms_.addUniformValue("alpha", &alpha);
    addSwitch("texPremultied", &texPremultied);
    uniforms_.addUniformValue("under", &under_);
    uniforms_.addUniformValue("underTexel", &underTexel_);
}

// Null means that no copy is needed or there is no target. Otherwise the target is copied anew on
// each call, so that the copy includes what was drawn before, while the copy's own target is
// reused as long as the size stays the same.
KGLTexture* PIPBlendModePainter::getUnderlay(KGLRenderTarget* target) {
    if (framebufferFetch_ || !target) return nullptr;
    KGLGraphic* graphic = KGLGraphic::getThreadLocalGraphic();
    if (!copy_ || copy_->size != target->size) copy_ = graphic->createRenderTarget(target->size);
    graphic->copyTexture(*target->colorTexture, copy_.get());
    // One over the size turns pixels into texture coordinates: at a width of 200, pixel centre
    // 100.5 reads at 0.5025.
    underTexel_ = Eigen::Vector2f(1.f / target->size.width, 1.f / target->size.height);
    return copy_->colorTexture.get();
}

void PIPBlendModePainter::resetUniforms() {
    MVPBasePainter::resetUniforms();
    blendType = 0;
    alpha = 1.f;
    texPremultied = 0;
}

ShaderProgramCreateInfo PIPBlendModePainter::getShaderProgramCreateInfo() {
    ShaderProgramCreateInfo info = MVPBasePainter::getShaderProgramCreateInfo();
    // Extension directives must precede other statements, so this goes to the very front. That
    // works while getShaderVersion is empty, since a version line would have to stay first.
    if (framebufferFetch_) info.fragmentShader.insert(0, kFramebufferFetch);
    info.renderState = blendState(KGL::BlendOp::One, KGL::BlendOp::InvSrcAlpha);
    return info;
}

// Modes 3 and 4 share hardLight and differ in whether the base or the overlay picks the dark or
// the light branch. In mode 3 over an opaque base, an overlay of 0.5 changes nothing: 0.25 gives 2
// * 0.5 * 0.25 = 0.25, and 0.75 gives 1 - 2 * 0.25 * 0.5 = 0.75. The lower limit on alpha avoids
// dividing by zero. The alpha uniform stays out of blend, as it merely weighs the result.
std::string PIPBlendModePainter::getShaderFilterColor() const {
    // o is the overlay's colour, taken as opaque; b and ba are what lies under it. Where that is
    // transparent, most modes let the overlay through.
    return std::string(framebufferFetch_ ? "" : kCopyOfTarget) + R"(
uniform sampler2D tex;
uniform float alpha;

vec3 hardLight(vec3 o, vec3 b, float ba, vec3 chooser, float middle) {
    vec3 dark = 2.0 * o * b;
    vec3 light = ba - 2.0 * (ba - b) * (1.0 - o);
    return mix(light, dark, vec3(lessThan(2.0 * chooser, vec3(middle)))) + o * (1.0 - ba);
}

vec3 softLight(vec3 o, vec3 b, float ba) {
    vec3 under = ba > 0.0 ? b / ba : b;
    return b * (under + 2.0 * o * (1.0 - under)) + o * (1.0 - ba);
}

vec3 dodge(vec3 o, vec3 b, float ba) {
    vec3 lit = min(b / (1.0 - min(o, 0.99)), vec3(ba));
    return lit + o * (1.0 - ba);
}

vec3 blend(vec3 o, vec3 b, float ba) {
    if (blendType == 1) return o * (b + 1.0 - ba);
    if (blendType == 2) return softLight(o, b, ba);
    if (blendType == 3) return hardLight(o, b, ba, b, ba);
    if (blendType == 4) return hardLight(o, b, ba, o, 1.0);
    if (blendType == 5) return 1.0 - (1.0 - o) * (1.0 - b);
    if (blendType == 6) return min(o * ba, b) + o * (1.0 - ba);
    if (blendType == 7) return max(o, b);
    if (blendType == 8) return dodge(o, b, ba);
    if (blendType == 9) return 1.0 - (1.0 - b) / max(o, 0.001);
    if (blendType == 10) return b + o - 1.0;
    return o;
}

vec4 filterColor(vec2 tuv) {
    vec4 base = PIP_BASE_COLOR;
    vec4 color = texture2D(tex, tuv);
    color.rgb /= texPremultied == 1 ? max(color.a, 0.001) : 1.0;
    color = vec4(blend(color.rgb, base.rgb, base.a), color.a * alpha);
    return multiplied(color);
}
)";
}

}  // namespace duzevuzuve
