/*
 * Takes one effect through its frames: applies changed properties, checks the range, decides
 * whether the effect draws, warms up its GPU programs ahead of time and releases its GPU objects
 * afterwards. Ticks and renders both start with update, so either may be the first to meet a
 * change. Two fields link the steps: gpuReleased_ keeps a repeated release from doing its work
 * twice, and programsBuilt_ counts the warm-up draws done.
 */
#include "kestrom/effects/VideoEffect.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/effects/EffectFactory.h"

namespace duzevuzuve {

VideoEffect::~VideoEffect() {
    av_log(nullptr, AV_LOG_INFO, "%s: uuid=%d, %s\n", "~VideoEffect", GetID(), desc.name.c_str());
}

std::shared_ptr<VideoEffect> VideoEffect::CreateVideoEffect(std::weak_ptr<EffectHost> host,
                                                            const std::string& type) {
    return EffectFactory<VideoEffect>::create(std::move(host), type);
}

void VideoEffect::update(int64_t parentDur) {
    // Changed properties may call for other programs, so the warm-up starts over.
    if (propsChanged()) programsBuilt_ = 0;
    checkEffectProps();
    checkRange(parentDur);
    clearEnableChangeFlag();
}

bool VideoEffect::tickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) {
    update(parentDur);
    if (doTickSource(env, t, parentDur)) return doesEffectWork(env, t, parentDur);
    if (inActiveRange(t)) buildNextProgram(env, parentDur);
    return false;
}

// One a frame: the ticks ahead of the range go on for two seconds.
void VideoEffect::buildNextProgram(VideoCommRenderEnv& env, int64_t parentDur) {
    const std::vector<int64_t> times = getNewProgramTimes();
    // Effects that name no times leave here before any target is created.
    if (programsBuilt_ >= times.size()) return;
    // Sides that are no powers of two, like those of films: drivers tell them apart.
    const KGL::Extent2D size{20, 12};
    const auto picture = env.graphic->getKGLGraphic()->createRenderTarget(size);
    const auto target = env.graphic->getKGLGraphic()->createRenderTarget(size);
    // Turns effect time back into the holder's time. For an effect starting at 3000000,
    // getEffectTime(0) is -3000000, so effect time 0 is drawn at 3000000.
    const int64_t start = -getEffectTime(0);
    VideoCustomRenderInfo info(false, start + times[programsBuilt_++], parentDur,
                               picture->colorTexture.get(), target.get(), false);
    doRender(env, info);
}

MediaRenderState VideoEffect::render(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    gpuReleased_ = false;
    update(info.duration);
    return doRender(env, info);
}

bool VideoEffect::doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t) {
    if (inDeactiveRange(t)) {
        deleteGpuResource(env.graphic);
        return false;
    }
    // From here on the effect may create GPU objects, so the next release has to run in full.
    gpuReleased_ = false;
    return inRenderRange(t);
}

void VideoEffect::deleteGpuResource(Graphic*) {
    if (gpuReleased_) return;
    av_log(nullptr, AV_LOG_INFO, "deleteGpuResource %s\n", desc.name.c_str());
    gpuReleased_ = true;
    programsBuilt_ = 0;
}

bool VideoEffect::propertiesChanged() {
    // Comes before the test for disabled effects, because switching an effect off also changes the
    // picture.
    if (isEnableChanged()) return true;
    if (!isEnabled() && !isBound()) return false;
    return propsChanged() || rangeChanged() || somethingDirty();
}

bool VideoEffect::needRenderWhenPause(VideoCommRenderEnv&, int64_t t, int64_t parentDur) {
    // The range is tested before and after checkRange. An effect moved from 0-2 s to 5-7 s during
    // a pause at 1 s is no longer in range, yet the picture still shows it and must be redrawn.
    bool wasInRange = inRenderRange(t);
    bool changed = propertiesChanged();
    checkRange(parentDur);
    return changed && (wasInRange || inRenderRange(t));
}

void VideoEffect::setZValue(int z) {
    zValue_ = z;
    markChanged();
}

bool VideoEffect::onCheckProp(const std::string& name, const PropValue& value) {
    if (name != "ignoreem") return false;
    ignoreEditMode_ = value.getIntValue(-1) != 0;
    return true;
}

void* VideoEffect::QueryInterface(std::string_view id) {
    return id == "veffect" ? this : AVCommonEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
