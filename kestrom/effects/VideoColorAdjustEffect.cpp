/*
 * Shifts saturation, brightness and hue separately for eight overlapping ranges of hue, in a
 * single shader pass. Property changes come in by name and fill a table of key-framed sliders. A
 * tick samples that table to decide whether there is anything to draw, and a render samples it
 * again, scales the numbers and hands them to the painter as uniforms. The painter is made by the
 * first draw and dropped with the GPU resources, while the sliders stay, so it can be made anew
 * whenever the effect draws again.
 */
#include "kestrom/effects/VideoColorAdjustEffect.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/FullFramePainter.h"

namespace duzevuzuve {
namespace {

// The position in this list is the slider index j throughout: in kSliderScales, in the second
// index of sliders_, and as x, y, z of the shader's change. Reordering one means reordering all of
// them.
constexpr const char* kSliderNames[] = {"sat", "bri", "hue"};
constexpr float kSliderScales[] = {4, 160, 90};  // to what the program takes

}  // namespace

class VideoColorAdjustEffect::Painter : public FullFramePainter {
public:
    Painter();
    void setValues(const Values& values);

private:
    UniformSampler tex_ = 0;
    std::array<UniformFloat3, kBands> changes_;
};

// Each pixel takes a weighted mean of the bands near its hue. At hue 0, band 0 has weight 1, band
// 1 is 30 degrees off and has 0.648, band 7 is 45 off and has 0.084, so the sum is divided by
// 1.732. A total below 1 is not scaled up. Gray also lands at hue 0, so brightness and hue fade
// out at low chroma, or red's sliders would change it.
VideoColorAdjustEffect::Painter::Painter()
    : FullFramePainter(R"(
precision highp float;
varying vec2 uv;
uniform sampler2D tex;
uniform vec3 change[8];  // of each band: saturation, brightness, hue in degrees

float total = 0.0;
vec3 sum = vec3(0.0);

// A band of hues takes full part up to its reach, and fades out beyond it.
void add(float hue, float centre, float reach, float fade, vec3 bandChange) {
    float far = abs(hue - centre);
    float part = 1.0 - smoothstep(reach, reach + fade, min(far, 360.0 - far));
    total += part;
    sum += part * bandChange;
}

vec3 turnHue(float hue, float saturation, float lightness) {
    vec3 c = clamp(abs(mod(hue / 60.0 + vec3(0.0, 4.0, 2.0), 6.0) - 3.0) - 1.0, 0.0, 1.0);
    return lightness + (1.0 - abs(2.0 * lightness - 1.0)) * saturation * (c - 0.5);
}

void main() {
    vec4 color = texture2D(tex, uv);
    color = straight(color);
    vec3 c = color.rgb;
    float most = max(max(c.r, c.g), c.b), least = min(min(c.r, c.g), c.b);
    float chroma = most - least, lightness = 0.5 * (most + least);
    float colored = smoothstep(0.0, 0.01, chroma);  // else there is no hue to speak of
    float saturation = chroma / (1.0 - abs(2.0 * lightness - 1.0) + 1e-7) * colored;
    float hue = 0.0;
    if (chroma > 0.0) {
        hue = degrees(atan(sqrt(3.0) * (c.g - c.b), 2.0 * c.r - c.g - c.b));
        hue = mod(hue + 360.0, 360.0) * colored;
    }

    add(hue, 0.0, 22.0, 28.0, change[0]);
    add(hue, 30.0, 20.0, 25.0, change[1]);
    add(hue, 60.0, 22.0, 28.0, change[2]);
    add(hue, 120.0, 35.0, 35.0, change[3]);
    add(hue, 180.0, 30.0, 35.0, change[4]);
    add(hue, 230.0, 25.0, 30.0, change[5]);
    add(hue, 275.0, 22.0, 28.0, change[6]);
    add(hue, 315.0, 22.0, 28.0, change[7]);
    sum /= max(total, 1.0);
    sum.yz *= smoothstep(0.1, 0.3, chroma);

    if (abs(sum.z) > 0.5) c = turnHue(hue + sum.z, saturation, lightness);
    if (abs(sum.x) > 0.001) {
        float gray = 0.5 * (dot(c, vec3(0.2126, 0.7152, 0.0722)) + min(min(c.r, c.g), c.b));
        c = gray + (c - gray) * max(1.0 + sum.x, 0.0);
    }
    if (abs(sum.y) > 0.1) c = pow(max(c, 1e-6), vec3(1.0 / (1.0 + 2.0 * sum.y / 255.0)));
    color.rgb = c;
    gl_FragColor = multiplied(color);
}
)") {
    uniforms_.addUniformValue("tex", &tex_);
    // The shader declares its array with a literal 8, which has to match kBands.
    for (size_t i = 0; i < kBands; ++i) {
        uniforms_.addUniformValue("change[" + std::to_string(i) + "]", &changes_[i]);
    }
    smooth = false;
}

void VideoColorAdjustEffect::Painter::setValues(const Values& values) {
    for (size_t i = 0; i < kBands; ++i) {
        for (size_t j = 0; j < kSliders; ++j) {
            changes_[i].value[Eigen::Index(j)] = kSliderScales[j] * values[i][j];
        }
    }
}

VideoColorAdjustEffect::VideoColorAdjustEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)) {
    desc.name = "vcoloradjust";
    // These names must be put together just as onCheckProp does it, slider first and then the band
    // number, or a change would not find its slider.
    for (size_t i = 0; i < kBands; ++i) {
        for (const char* slider : kSliderNames) {
            desc.addProp((slider + std::to_string(i)).c_str(), 0.0, -0.5, 0.5);
        }
    }
}

VideoColorAdjustEffect::~VideoColorAdjustEffect() = default;

bool VideoColorAdjustEffect::onCheckProp(const std::string& name, const PropValue& value) {
    av_log(nullptr, AV_LOG_INFO, "colorAdjustEffect %s changed\n", name.c_str());
    for (size_t i = 0; i < kBands; ++i) {
        for (size_t j = 0; j < kSliders; ++j) {
            if (name != kSliderNames[j] + std::to_string(i)) continue;
            propValueToKeyFrameMapper(value, sliders_[i][j]);
            return true;
        }
    }
    // Names that are no slider may still belong to the base class, such as "ignoreem".
    return VideoEffect::onCheckProp(name, value);
}

// Expects effect time, so callers convert with getEffectTime first.
VideoColorAdjustEffect::Values VideoColorAdjustEffect::valuesAt(int64_t t) const {
    Values values;
    for (size_t i = 0; i < kBands; ++i) {
        for (size_t j = 0; j < kSliders; ++j) values[i][j] = sliders_[i][j].linear(t);
    }
    return values;
}

// With all 24 sliders at exactly zero the effect stays out of the chain and costs no draw. This is
// decided anew for each frame, so key frames passing through zero skip just that moment.
bool VideoColorAdjustEffect::doesEffectWork(VideoCommRenderEnv&, int64_t t, int64_t) {
    return valuesAt(getEffectTime(t)) != Values{};
}

MediaRenderState VideoColorAdjustEffect::doRender(VideoCommRenderEnv& env,
                                                  VideoCustomRenderInfo& info) {
    // Also reached from the warm-up ahead of the range, which does not ask doesEffectWork, so the
    // painter gets made even if the sliders start at zero.
    if (!painter_) painter_ = std::make_unique<Painter>();
    painter_->setValues(valuesAt(getEffectTime(info.pts)));
    painter_->draw(env.graphic->getStandardVertexBuffer(), info.getImage(0), info.target, nullptr,
                   0);
    return {};
}

void VideoColorAdjustEffect::deleteGpuResource(Graphic* graphic) {
    painter_ = nullptr;
    VideoEffect::deleteGpuResource(graphic);
}

void* VideoColorAdjustEffect::QueryInterface(std::string_view id) {
    return id == "vcoloradjust" ? this : VideoEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
