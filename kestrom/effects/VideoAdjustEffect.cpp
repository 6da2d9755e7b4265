/*
 * Corrects the colours, sharpness and vignette of a picture by sliders that can change over time.
 * onCheckProp stores each property in its slider's mapper; for each frame doRender samples them
 * all through valuesAt, sets up ColorPainter and hands it to PictureCorrection together with the
 * sharpening and vignette. Zero is the rest of every slider: the check for work, the choice of
 * programs and the shader's switches all depend on it.
 */
#include "kestrom/effects/VideoAdjustEffect.h"

#include <algorithm>
#include <set>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// Each slider that rests leaves its step out of the program.
class VideoAdjustEffect::ColorPainter : public VignettePainter {
public:
    ColorPainter();
    void setValues(const Values& values);

private:
    // Registered by address in the constructor, like the uniforms below, so setValues only has to
    // write them before a draw.
    int warms_ = 0, shades_ = 0, saturates_ = 0, brightens_ = 0, stretches_ = 0, shiftsHue_ = 0;
    UniformFloat intensity_;
    UniformFloat alphaC_ = 1.f;
    UniformFloat gammaC_;
    UniformFloat brightness_;
    UniformFloat temperature_;
    UniformFloat tint_;
    UniformFloat shadows_;
    UniformFloat highlights_ = 1.f;
};

// The steps work on straight colour, each on the result of the one before, so their order shows in
// the picture. warm() overlays a fixed orange with temperature as the mix weight; a negative
// weight pushes the other way. For a channel of 0.4, the blue overlay is 0: temperature 0.5 takes
// blue to 0.2, and -0.5 takes it to 0.6. saturate() strengthens colourful pixels more than greyish
// ones when intensity is positive.
VideoAdjustEffect::ColorPainter::ColorPainter()
    : VignettePainter(R"(
uniform float intensity;
uniform float alpha_c;
uniform float gamma_c;
uniform float brightness;
uniform float temperature;
uniform float tint;
uniform float shadows;
uniform float highlights;

vec3 warm(vec3 color) {
    const vec3 light = vec3(0.93, 0.54, 0.0);
    vec3 dark = 2.0 * color * light;
    vec3 bright = 1.0 - 2.0 * (1.0 - color) * (1.0 - light);
    return mix(color, mix(bright, dark, vec3(lessThan(color, vec3(0.5)))), temperature);
}

vec3 shade(vec3 color) {
    float lum = dot(color, vec3(0.3));
    float dark = max(1.0 - lum, 0.0);
    float s = pow(lum, 1.0 / (shadows + 1.0));
    float h = pow(dark, 1.0 / (2.0 - highlights));
    float lift = clamp(s - 0.76 * s * s - lum, 0.0, 1.0);
    float dim = clamp(1.0 - (h - 0.8 * h * h) - lum, -1.0, 0.0);
    return color * (lum + lift + dim) / max(lum, 0.0001);  // black stays black
}

vec3 saturate(vec3 color) {
    if (intensity > 0.0) {
        float spread = max(max(color.r, color.g), color.b) - min(min(color.r, color.g), color.b);
        float luma = dot(color, vec3(0.072186, 0.715158, 0.212656));
        return clamp(luma + (color - luma) * (1.0 + intensity * (1.0 + spread)), 0.0, 1.0);
    }
    float luma = dot(color, vec3(0.2125, 0.7154, 0.0721));
    return clamp(mix(vec3(luma), color, intensity / 2.0 + 1.0), 0.0, 1.0);
}

vec3 shiftHue(vec3 color) {
    const mat3 there = mat3(0.299, 0.587, 0.114, 0.596, -0.274, -0.322, 0.212, -0.523, 0.311);
    const mat3 back = mat3(1.0, 0.956, 0.621, 1.0, -0.272, -0.647, 1.0, -1.105, 1.702);
    vec3 yiq = there * color;
    yiq.z = clamp(yiq.z + tint * 0.05226, -0.5226, 0.5226);
    return back * yiq;
}

vec3 brighten(vec3 color) {
    return brightness > 0.0 ? color * (1.0 + brightness / 255.0) : color + brightness / 255.0;
}

void main() {
    vec4 picture = texture2D(tex, uv);
    vec3 color = straight(picture).rgb;
    if (warms == 1) color = warm(color);
    if (shades == 1) color = shade(color);
    if (saturates == 1) color = saturate(color);
    if (brightens == 1) color = brighten(color);
    if (stretches == 1) color = color * alpha_c + gamma_c / 255.0;
    if (shiftsHue == 1) color = shiftHue(color);
    picture.rgb = addVignette(color);
    gl_FragColor = multiplied(picture);
}
)") {
    // Switches decide which steps the program has, uniforms only feed values to them. A slider
    // that moves without touching zero therefore needs no other program.
    addSwitch("warms", &warms_);
    addSwitch("shades", &shades_);
    addSwitch("saturates", &saturates_);
    addSwitch("brightens", &brightens_);
    addSwitch("stretches", &stretches_);
    addSwitch("shiftsHue", &shiftsHue_);
    uniforms_.addUniformValue("intensity", &intensity_);
    uniforms_.addUniformValue("alpha_c", &alphaC_);
    uniforms_.addUniformValue("gamma_c", &gammaC_);
    uniforms_.addUniformValue("brightness", &brightness_);
    uniforms_.addUniformValue("temperature", &temperature_);
    uniforms_.addUniformValue("tint", &tint_);
    uniforms_.addUniformValue("shadows", &shadows_);
    uniforms_.addUniformValue("highlights", &highlights_);
}

void VideoAdjustEffect::ColorPainter::setValues(const Values& values) {
    warms_ = values[kTemperature] != 0.f;
    // Shadows and highlights share one step, so either of them turns it on.
    shades_ = values[kShadows] != 0.f || values[kHighlight] != 0.f;
    saturates_ = values[kSaturation] != 0.f;
    brightens_ = values[kLuminance] != 0.f;
    stretches_ = values[kContrast] != 0.f;
    shiftsHue_ = values[kHue] != 0.f;

    // At rest the slope is 1. The declared range of -0.5 to 0.5 gives a contrast of -32 to 32 and
    // slopes from about 0.60 to 1.66, far from the division by zero at 131.
    const float contrast = 64.f * values[kContrast];
    const float slope = 131.f * (contrast + 127.f) / (127.f * (131.f - contrast));
    alphaC_ = slope;
    gammaC_ = 127.f * (1.f - slope);  // the middle stays where it is
    // Up to 100 either way in steps of 1/255. The shader multiplies when brightening, by up to
    // about 1.39, and subtracts when darkening, by up to about 0.39.
    brightness_ = 200.f * values[kLuminance];
    // The lowest slider value, -0.5, gives -2, for which the shader's weight intensity / 2 + 1 is
    // 0: pure grey.
    intensity_ = 4.f * values[kSaturation];
    tint_ = 4.f * values[kHue];
    temperature_ = values[kTemperature];
    // Rests at 1, because the shader's exponent 1 / (2 - highlights) then is 1 and changes
    // nothing.
    highlights_ = 1.f - values[kHighlight];
    shadows_ = values[kShadows];
    setVignette(values[kVignette]);
}

const std::array<const char*, VideoAdjustEffect::kSliderCount> VideoAdjustEffect::kSliderNames = {
    "contrast",    "luminance", "saturation", "sharpness", "hue",
    "temperature", "highlight", "shadows",    "vignette"};

VideoAdjustEffect::VideoAdjustEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)) {
    desc.name = "vadjust";
    for (int i = 0; i < kSliderCount; ++i) {
        const bool oneSided = i == kSharpness;
        desc.addProp(kSliderNames[i], 0.0, oneSided ? 0.0 : -0.5, oneSided ? 1.0 : 0.5);
    }
}

VideoAdjustEffect::~VideoAdjustEffect() = default;

bool VideoAdjustEffect::onCheckProp(const std::string& name, const PropValue& value) {
    av_log(nullptr, AV_LOG_INFO, "adjustEffect %s changed\n", name.c_str());
    // The place of the name in the list is also the index of its slider.
    const auto* found = std::ranges::find(kSliderNames, name);
    if (found == kSliderNames.end()) return false;
    propValueToKeyFrameMapper(value, sliders_[found - kSliderNames.begin()]);
    return true;
}

// Expects the effect's own time. Frame times must go through getEffectTime first, while key frame
// times are already in it.
VideoAdjustEffect::Values VideoAdjustEffect::valuesAt(int64_t t) const {
    Values values;
    std::ranges::transform(sliders_, values.begin(),
                           [t](const auto& slider) { return slider.linear(t); });
    return values;
}

bool VideoAdjustEffect::doesEffectWork(VideoCommRenderEnv&, int64_t t, int64_t) {
    return valuesAt(getEffectTime(t)) != Values{};
}

// Each set of sliders that are away from their rest has a program of its own. It changes at key
// frames only: one look at each of them and one between it and the next find all sets.
std::vector<int64_t> VideoAdjustEffect::getNewProgramTimes() const {
    // Time 0 is there from the start, so that sliders without key frames are looked at too.
    std::set<int64_t> keyTimes{0};
    for (const auto& slider : sliders_) {
        for (const auto& [t, value] : slider.keyFrames()) keyTimes.insert(t);
    }
    std::set<std::array<bool, kSliderCount>> sets{{}};  // at rest it draws nothing
    std::vector<int64_t> times;
    for (auto next = keyTimes.begin(); next != keyTimes.end();) {
        const int64_t t = *next++;
        // With luminance going from 0 at time 0 to 0.3 at 1000000, the first sample is at rest,
        // the one at 500000 brings a new set and the one at 1000000 repeats it: the result is
        // 500000 alone. The last key frame has no successor and is just sampled twice.
        for (int64_t sample : {t, next == keyTimes.end() ? t : (t + *next) / 2}) {
            std::array<bool, kSliderCount> set;
            std::ranges::transform(valuesAt(sample), set.begin(), [](float v) { return v != 0; });
            if (sets.insert(set).second) times.push_back(sample);
        }
    }
    return times;
}

MediaRenderState VideoAdjustEffect::doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    Values values = valuesAt(getEffectTime(info.pts));
    if (values == Values{}) {
        info.directDraw(env);
        return {};
    }
    // Must be filled before the sliders are cleared below, or sharpening and vignette would be
    // read as zero.
    const PictureCorrection::Options options{.sharpen = 4.f * values[kSharpness],
                                             .vignette = values[kVignette]};
    // Sharpening is the last pass, which adds the vignette.
    if (options.sharpen != 0.f) values[kSharpness] = values[kVignette] = 0.f;
    // Asked after the clearing: sharpening with a vignette alone needs no colour pass, but a
    // vignette without sharpening does, since ColorPainter then draws it.
    const bool changesColors = values != Values{};
    if (!colors_) colors_ = std::make_unique<ColorPainter>();
    colors_->setValues(values);
    correction_.render(env.graphic, changesColors ? colors_.get() : nullptr, options,
                       info.getImage(0), info.target);
    return {};
}

void VideoAdjustEffect::deleteGpuResource(Graphic* graphic) {
    // doRender makes the painter anew when it is next needed.
    colors_ = nullptr;
    correction_ = {};
    VideoEffect::deleteGpuResource(graphic);
}

void* VideoAdjustEffect::QueryInterface(std::string_view id) {
    // Whoever receives this must cast it back to VideoAdjustEffect, the type the void pointer was
    // made from.
    return id == "vadjust" ? this : VideoEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
