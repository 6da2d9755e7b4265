#include "kestrom/graphics/YuvMediaPainter.h"

namespace duzevuzuve {
namespace {

constexpr char kPlainColor[] = R"(
vec3 convertColor(vec3 color) { return color; }
)";

// ARIB STD-B67 light to an ideal display of 100 cd/m2: linear light, the other primaries, Hable's
// tone curve over the brightest channel, then the display's own gamma undone.
constexpr char kHLGToBt709[] = R"(
uniform mat3 gamut_matrix;
uniform float peak;

vec3 hlgToLinear(vec3 x) {
    x = max(x, 0.0);
    vec3 dark = x * x / 3.0;
    vec3 bright = (exp((x - 0.55991073) / 0.17883277) + 0.28466892) / 12.0;
    vec3 scene = mix(bright, dark, vec3(lessThanEqual(x, vec3(0.5))));
    return 10.0 * pow(scene, vec3(1.2));
}

float hable(float x) {
    return (x * (0.15 * x + 0.05) + 0.004) / (x * (0.15 * x + 0.50) + 0.06) - 0.02 / 0.30;
}

vec3 convertColor(vec3 color) {
    vec3 light = gamut_matrix * hlgToLinear(color);
    float brightest = max(max(light.r, light.g), max(light.b, 0.000001));
    light *= hable(brightest) / hable(peak) / brightest;
    return pow(max(light, 0.0), vec3(1.0 / 2.4));
}
)";

constexpr char kFilterColor[] = R"(
uniform mat3 colorMatrix;
uniform vec3 colorOffset;

vec4 filterColor(vec2 tuv) {
    vec4 color = vec4(convertColor(colorMatrix * readYuv(tuv) + colorOffset), readAlpha(tuv));
    return multiplied(color);
}
)";

constexpr char kNoAlpha[] = "float readAlpha(vec2 tuv) { return 1.0; }\n";

}  // namespace

YuvMediaPainter::YuvMediaPainter(bool hlg) : hlg_(hlg) {
    uniforms_.addUniformValue("colorMatrix", &colorMatrix_);
    uniforms_.addUniformValue("colorOffset", &colorOffset_);
    if (hlg) {
        uniforms_.addUniformValue("gamut_matrix", &gamutMatrix_);
        uniforms_.addUniformValue("peak", &peak_);
    }
}

void YuvMediaPainter::updateColorMatrix(const YuvCoding& coding) {
    const float step = float(1 << (coding.bits - 8));  // codes for one of eight bits
    const float white = float((1 << coding.bits) - 1);
    // What the shader reads for one code: the GPU takes the largest sample for 1.
    const float code = coding.bits == 8 ? 1.f / 255.f : float(1 << coding.shiftBits) / 65535.f;

    const Eigen::Vector3f zero(coding.fullRange ? 0.f : 16.f * step, 128.f * step, 128.f * step);
    Eigen::Vector3f range(219.f * step, 224.f * step, 224.f * step);
    if (coding.fullRange) range.setConstant(white);
    const Eigen::Matrix3f perCode = coding.yuvToRgb * range.cwiseInverse().asDiagonal();
    colorOffset_.value = -perCode * zero;
    colorMatrix_.value = perCode / code;
    if (coding.swapChroma) colorMatrix_.value.col(1).swap(colorMatrix_.value.col(2));
}

void YuvMediaPainter::setHLGAttribute(const Eigen::Matrix3f& gamutMatrix, float peak) {
    gamutMatrix_ = gamutMatrix;
    peak_ = peak;
}

std::string YuvMediaPainter::getShaderFilterColor() const {
    return getShaderPlanes() + (hlg_ ? kHLGToBt709 : kPlainColor) + kFilterColor;
}

YUV420PMediaPainter::YUV420PMediaPainter(bool hlg, bool alpha)
    : YuvMediaPainter(hlg), alpha_(alpha) {
    uniforms_.addUniformValue("y_tex", &y_);
    uniforms_.addUniformValue("u_tex", &u_);
    uniforms_.addUniformValue("v_tex", &v_);
    if (alpha) uniforms_.addUniformValue("a_tex", &a_);
}

std::string YUV420PMediaPainter::getShaderPlanes() const {
    return std::string(R"(
uniform sampler2D y_tex;
uniform sampler2D u_tex;
uniform sampler2D v_tex;

vec3 readYuv(vec2 tuv) {
    return vec3(texture2D(y_tex, tuv).r, texture2D(u_tex, tuv).r, texture2D(v_tex, tuv).r);
}
)") + (alpha_ ? R"(
uniform sampler2D a_tex;
float readAlpha(vec2 tuv) { return texture2D(a_tex, tuv).r; }
)"
              : kNoAlpha);
}

NV12MediaPainter::NV12MediaPainter(bool hlg) : YuvMediaPainter(hlg) {
    uniforms_.addUniformValue("y_tex", &y_);
    uniforms_.addUniformValue("uv_tex", &uv_);
}

std::string NV12MediaPainter::getShaderPlanes() const {
    return std::string(R"(
uniform sampler2D y_tex;
uniform sampler2D uv_tex;

vec3 readYuv(vec2 tuv) { return vec3(texture2D(y_tex, tuv).r, texture2D(uv_tex, tuv).rg); }
)") + kNoAlpha;
}

}  // namespace duzevuzuve
