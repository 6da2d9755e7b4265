#include "kestrom/graphics/YuvMediaPainter.h"

namespace duzevuzuve {
namespace {

constexpr char kPlainColor[] = R"(
vec3 convertColor(vec3 color) { return color; }
)";

// Each gives the light that a sample stands for, in units of 100 cd/m2.
constexpr char kHybridLogGamma[] = R"(
vec3 lightOf(vec3 x) {
    vec3 dark = x * x / 3.0;
    vec3 bright = (exp((x - 0.55991073) / 0.17883277) + 0.28466892) / 12.0;
    vec3 scene = mix(bright, dark, vec3(lessThanEqual(x, vec3(0.5))));
    return 10.0 * pow(scene, vec3(1.2));
}
)";

constexpr char kPerceptualQuantizer[] = R"(
vec3 lightOf(vec3 x) {
    vec3 root = pow(x, vec3(1.0 / 78.84375));
    vec3 ratio = max(root - 0.8359375, 0.0) / (18.8515625 - 18.6875 * root);
    return 100.0 * pow(ratio, vec3(1.0 / 0.1593017578125));
}
)";

// To a display whose white is the 203 cd/m2 of white paper. Up to half of that all light stays as
// it is, or the film would turn grey; what is brighter shares the rest, up to the film's peak.
constexpr char kLightToBt709[] = R"(
uniform mat3 gamut_matrix;
uniform float peak;

vec3 convertColor(vec3 color) {
    vec3 light = max(gamut_matrix * lightOf(max(color, 0.0)) / 2.03, 0.0);
    float brightest = max(max(light.r, light.g), max(light.b, 0.000001));
    float range = max(2.0 * peak / 2.03 - 1.0, 1.0);
    float over = max(2.0 * brightest - 1.0, 0.0);
    float shown = min(brightest, 0.5) + 0.5 * over * (1.0 + over / (range * range)) / (1.0 + over);
    return pow(light * shown / brightest, vec3(1.0 / 2.4));
}
)";

std::string colorConverter(AVColorTransferCharacteristic transfer) {
    switch (transfer) {
        case AVCOL_TRC_ARIB_STD_B67:
            return std::string(kHybridLogGamma) + kLightToBt709;
        case AVCOL_TRC_SMPTE2084:
            return std::string(kPerceptualQuantizer) + kLightToBt709;
        default:
            return kPlainColor;
    }
}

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

YuvMediaPainter::YuvMediaPainter(AVColorTransferCharacteristic transfer) : transfer_(transfer) {
    uniforms_.addUniformValue("colorMatrix", &colorMatrix_);
    uniforms_.addUniformValue("colorOffset", &colorOffset_);
    if (transfer != AVCOL_TRC_BT709) {
        uniforms_.addUniformValue("gamut_matrix", &gamutMatrix_);
        uniforms_.addUniformValue("peak", &peak_);
    }
}

void YuvMediaPainter::updateColorMatrix(const YuvCoding& coding) {
    const float step = float(1 << (coding.bits - 8));  // codes for one of eight bits
    const float white = float((1 << coding.bits) - 1);
    // What the shader reads for one code.
    const float code = 1.f / (coding.bits == 8 ? white : white + 1);

    const Eigen::Vector3f zero(coding.fullRange ? 0.f : 16.f * step, 128.f * step, 128.f * step);
    Eigen::Vector3f range(219.f * step, 224.f * step, 224.f * step);
    if (coding.fullRange) range.setConstant(white);
    const Eigen::Matrix3f perCode = coding.yuvToRgb * range.cwiseInverse().asDiagonal();
    colorOffset_.value = -perCode * zero;
    colorMatrix_.value = perCode / code;
    if (coding.swapChroma) colorMatrix_.value.col(1).swap(colorMatrix_.value.col(2));
}

void YuvMediaPainter::setLightAttribute(const Eigen::Matrix3f& gamutMatrix, float peak) {
    gamutMatrix_ = gamutMatrix;
    peak_ = peak;
}

std::string YuvMediaPainter::getShaderFilterColor() const {
    return getShaderPlanes() + colorConverter(transfer_) + kFilterColor;
}

YUV420PMediaPainter::YUV420PMediaPainter(AVColorTransferCharacteristic transfer, bool alpha)
    : YuvMediaPainter(transfer), alpha_(alpha) {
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

NV12MediaPainter::NV12MediaPainter(AVColorTransferCharacteristic transfer)
    : YuvMediaPainter(transfer) {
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
