/*
 * Decides at each tick whether a transition runs and whether it may keep its GPU objects. Outside
 * the retention range they are released; inside it they may stay, but only the clipped range makes
 * the transition run. The flag gpuReleased_ ties ticks, rendering and release together.
 */
#include "kestrom/effects/VideoTransition.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/effects/EffectFactory.h"

namespace duzevuzuve {

VideoTransition::~VideoTransition() {
    av_log(nullptr, AV_LOG_INFO, "%s: uuid=%d, %s\n", "~VideoTransition", GetID(),
           desc.name.c_str());
}

std::shared_ptr<VideoTransition> VideoTransition::CreateVideoTransition(
    std::weak_ptr<EffectHost> host, const std::string& type) {
    return EffectFactory<VideoTransition>::create(std::move(host), type);
}

bool VideoTransition::doTickSource(VideoCommRenderEnv& env, int64_t t) {
    auto range = getRange();
    if (!range.getRetentionRange().isInRange(t)) {
        deleteGpuResource(env.graphic);
        return false;
    }
    // Set as soon as resources may come into being, or the next release would be skipped here.
    gpuReleased_ = false;
    return range.getClippedRange().isInRange(t);
}

MediaRenderState VideoTransition::render(VideoCommRenderEnv& env, VideoTransRenderInfo& info) {
    // Rendering may come without a tick before it, so the flag is cleared here as well.
    gpuReleased_ = false;
    checkEffectProps();
    return doRender(env, info);
}

bool VideoTransition::needRenderWhenPause(VideoCommRenderEnv& env, int64_t t) {
    // While paused, a frame is drawn anew only if the transition is visible and something in it
    // has changed.
    return getRange().getClippedRange().isInRange(t) && somethingDirty();
}

void VideoTransition::deleteGpuResource(Graphic*) {
    // Ticks outside the range call this again and again; the work and the log line happen once.
    if (gpuReleased_) return;
    av_log(nullptr, AV_LOG_INFO, "deleteGpuResource %s\n", desc.name.c_str());
    gpuReleased_ = true;
}

}  // namespace duzevuzuve
