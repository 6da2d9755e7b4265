/*
 * Enhances the picture with a fixed colour shader and a fixed amount of sharpening, mixed in by
 * one key-framed proportion. Property changes feed the proportion, and each draw samples it at the
 * effect's time and passes it with the colour painter to correction_, which does the drawing. The
 * painter and correction_ hold what is released with the GPU resources; the proportion outlasts
 * them.
 */
#include "kestrom/effects/VideoEnhanceEffect.h"

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {
namespace {

constexpr float kSharpen = 0.8f;

// Pale colours gain most; then everything is spread about the middle.
constexpr char kColors[] = R"(
precision highp float;
varying vec2 uv;
uniform sampler2D tex;

void main() {
    vec4 color = texture2D(tex, uv);
    color = straight(color);
    float spread = max(max(color.r, color.g), color.b) - min(min(color.r, color.g), color.b);
    float luma = dot(color.rgb, vec3(0.072186, 0.715158, 0.212656));
    color.rgb = clamp(luma + (color.rgb - luma) * (1.0 + 0.12 * (1.0 - spread)), 0.0, 1.0);
    color = clamp(color * 1.13212895 - 16.78048706 / 255.0, 0.0, 1.0);
    gl_FragColor = multiplied(color);
}
)";

}  // namespace

VideoEnhanceEffect::VideoEnhanceEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)) {
    desc.name = "venhance";
    desc.addProp("filterprop", 1.0, 0.0, 1.0);
    // Matches the default declared for "filterprop", so the effect has its full strength before
    // any property arrives.
    proportion_.setValue(-1, 1.f);
}

bool VideoEnhanceEffect::onCheckProp(const std::string& name, const PropValue& value) {
    av_log(nullptr, AV_LOG_INFO, "enhanceEffect %s changed\n", name.c_str());
    // Other names are left to the base class, whose answer tells whether the name was known.
    if (name != "filterprop") return VideoEffect::onCheckProp(name, value);
    propValueToKeyFrameMapper(value, proportion_);
    return true;
}

MediaRenderState VideoEnhanceEffect::doRender(VideoCommRenderEnv& env,
                                              VideoCustomRenderInfo& info) {
    // Made on the first draw and again after a release. correction_ gets only a plain pointer, so
    // colors_ keeps ownership.
    if (!colors_) colors_ = std::make_unique<FullFramePainter>(kColors);
    correction_.render(
        env.graphic, colors_.get(),
        {.sharpen = kSharpen, .proportion = proportion_.linear(getEffectTime(info.pts))},
        info.getImage(0), info.target);
    return {};
}

void VideoEnhanceEffect::deleteGpuResource(Graphic* graphic) {
    colors_ = nullptr;
    // Assigning an empty value drops what it held and leaves it ready for the next doRender.
    correction_ = {};
    VideoEffect::deleteGpuResource(graphic);
}

void* VideoEnhanceEffect::QueryInterface(std::string_view id) {
    return id == "venhance" ? this : VideoEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
