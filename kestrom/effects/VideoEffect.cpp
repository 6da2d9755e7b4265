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
    checkEffectProps();
    checkRange(parentDur);
    clearEnableChangeFlag();
}

bool VideoEffect::tickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) {
    update(parentDur);
    return doTickSource(env, t, parentDur) && doesEffectWork(env, t, parentDur);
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
    gpuReleased_ = false;
    return inRenderRange(t);
}

void VideoEffect::deleteGpuResource(Graphic*) {
    if (gpuReleased_) return;
    av_log(nullptr, AV_LOG_INFO, "deleteGpuResource %s\n", desc.name.c_str());
    gpuReleased_ = true;
}

bool VideoEffect::propertiesChanged() {
    if (isEnableChanged()) return true;
    if (!isEnabled() && !isBound()) return false;
    return propsChanged() || rangeChanged() || somethingDirty();
}

bool VideoEffect::needRenderWhenPause(VideoCommRenderEnv&, int64_t t, int64_t parentDur) {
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
