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
    return vec4(convertColor(colorMatrix * readYuv(tuv) + colorOffset), readAlpha(tuv));
}
)";

constexpr char kNoAlpha[] = "float readAlpha(vec2 tuv) { return 1.0; }\n";

}  // namespace

YuvMediaPainter::YuvMediaPainter(bool hlg, MediaTexFormat format) : format_(format), hlg_(hlg) {
    uniforms_.addUniformValue("colorMatrix", &colorMatrix_);
    uniforms_.addUniformValue("colorOffset", &colorOffset_);
    if (hlg) {
        uniforms_.addUniformValue("gamut_matrix", &gamutMatrix_);
        uniforms_.addUniformValue("peak", &peak_);
    }
}

void YuvMediaPainter::updateColorMatrix(const YuvCoding& coding) {
    const bool deep = format_ == MediaTexFormat::integer16;
    const float step = deep ? 4.f : 1.f;  // ten-bit codes for one of eight bits
    const float white = deep ? 1023.f : 255.f;
    const float code = deep ? float(1 << coding.shiftBits) : 1.f / 255.f;  // as the shader reads it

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

std::string YuvMediaPainter::getShaderVersion() const {
    return format_ == MediaTexFormat::integer16 ? "#version 300 es\n" : "";
}

std::string YuvMediaPainter::getShaderFilterColor() const {
    return getShaderPlanes() + (hlg_ ? kHLGToBt709 : kPlainColor) + kFilterColor;
}

YUV420PMediaPainter::YUV420PMediaPainter(bool hlg, MediaTexFormat format)
    : YuvMediaPainter(hlg, format) {
    uniforms_.addUniformValue("y_tex", &y_);
    uniforms_.addUniformValue("u_tex", &u_);
    uniforms_.addUniformValue("v_tex", &v_);
    if (format == MediaTexFormat::normalised8Alpha) uniforms_.addUniformValue("a_tex", &a_);
}

std::string YUV420PMediaPainter::getShaderPlanes() const {
    if (format_ == MediaTexFormat::integer16) {
        return std::string(R"(
uniform highp usampler2D y_tex;
uniform highp usampler2D u_tex;
uniform highp usampler2D v_tex;

vec3 readYuv(vec2 tuv) {
    return vec3(texture(y_tex, tuv).r, texture(u_tex, tuv).r, texture(v_tex, tuv).r);
}
)") + kNoAlpha;
    }
    const bool alpha = format_ == MediaTexFormat::normalised8Alpha;
    return std::string(R"(
uniform sampler2D y_tex;
uniform sampler2D u_tex;
uniform sampler2D v_tex;

vec3 readYuv(vec2 tuv) {
    return vec3(texture2D(y_tex, tuv).r, texture2D(u_tex, tuv).r, texture2D(v_tex, tuv).r);
}
)") + (alpha ? "uniform sampler2D a_tex;\n"
               "float readAlpha(vec2 tuv) { return texture2D(a_tex, tuv).r; }\n"
             : kNoAlpha);
}

NV12MediaPainter::NV12MediaPainter(bool hlg, MediaTexFormat format) : YuvMediaPainter(hlg, format) {
    uniforms_.addUniformValue("y_tex", &y_);
    uniforms_.addUniformValue("uv_tex", &uv_);
}

std::string NV12MediaPainter::getShaderPlanes() const {
    if (format_ == MediaTexFormat::integer16) {
        return std::string(R"(
uniform highp usampler2D y_tex;
uniform highp usampler2D uv_tex;

vec3 readYuv(vec2 tuv) { return vec3(texture(y_tex, tuv).r, texture(uv_tex, tuv).rg); }
)") + kNoAlpha;
    }
    return std::string(R"(
uniform sampler2D y_tex;
uniform sampler2D uv_tex;

vec3 readYuv(vec2 tuv) { return vec3(texture2D(y_tex, tuv).r, texture2D(uv_tex, tuv).rg); }
)") + kNoAlpha;
}

}  // namespace duzevuzuve
