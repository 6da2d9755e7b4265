/*
 * Puts a fixed list of bound effects ahead of the queued ones. Each override deals with
 * boundEffects_ itself and then calls the base class, because the bound effects are not in the
 * queue that the base class walks through.
 */
#include "kestrom/effects/VideoEffectMgrWithBoundEffect.h"

#include <algorithm>

namespace duzevuzuve {

// The effect must not be null, as it is dereferenced to set its owner before it is stored.
void VideoEffectMgrWithBoundEffect::addBoundEffect(std::shared_ptr<VideoEffect> effect) {
    setEffectOwner(*effect);
    boundEffects_.push_back(std::move(effect));
}

std::shared_ptr<VideoEffect> VideoEffectMgrWithBoundEffect::getBindEffect(
    const std::string& name) const {
    for (auto& effect : boundEffects_) {
        if (effect->getDesc().name == name) return effect;
    }
    return nullptr;
}

void VideoEffectMgrWithBoundEffect::getWorkingEffects(VideoCommRenderEnv& env, int64_t t,
                                                      int64_t duration, VEMRenderContext& out) {
    // Added first, so they draw first and the queued effects work on their output.
    for (auto& effect : boundEffects_) addIfWorking(env, t, duration, *effect, out);
    VideoEffectManager::getWorkingEffects(env, t, duration, out);
}

void VideoEffectMgrWithBoundEffect::tickImage(VideoCommRenderEnv& env, int64_t t,
                                              int64_t duration) {
    for (auto& effect : boundEffects_) effect->tickSource(env, t, duration);
    VideoEffectManager::tickImage(env, t, duration);
}

bool VideoEffectMgrWithBoundEffect::needRenderWhenPause(VideoCommRenderEnv& env, int64_t t,
                                                        int64_t duration) {
    // Stops at the first effect that asks for a redraw, so those after it are not checked in this
    // call.
    return std::ranges::any_of(
               boundEffects_,
               [&](auto& effect) { return effect->needRenderWhenPause(env, t, duration); }) ||
           VideoEffectManager::needRenderWhenPause(env, t, duration);
}

bool VideoEffectMgrWithBoundEffect::propertiesChanged() {
    return std::ranges::any_of(boundEffects_,
                               [](auto& effect) { return effect->propertiesChanged(); }) ||
           VideoEffectManager::propertiesChanged();
}

void VideoEffectMgrWithBoundEffect::deleteGpuResource(Graphic* graphic) {
    // The base class reaches only queued effects and its own targets, so without this loop the
    // bound effects would keep their GPU objects.
    for (auto& effect : boundEffects_) effect->deleteGpuResource(graphic);
    VideoEffectManager::deleteGpuResource(graphic);
}

}  // namespace duzevuzuve
