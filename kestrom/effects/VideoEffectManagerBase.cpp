/*
 * Keeps the queue of drawing effects in step with the effect list and passes ticks, seeks, pause
 * checks and releases on to them. The render-side calls work on queue_, which is only as fresh as
 * its last refresh, so the pause checks also ask whether it is stale.
 */
#include "kestrom/effects/VideoEffectManagerBase.h"

#include <algorithm>

namespace duzevuzuve {

void VideoEffectManagerBase::seek(const PlayPeriod& period, bool preview) {
    forEachEffect<VideoEffect>("veffect", [&](auto& effect) { effect.seek(period, preview); });
}

void VideoEffectManagerBase::stopAllDec() {
    forEachEffect<VideoEffect>("veffect", [](auto& effect) { effect.stopDec(); });
}

void VideoEffectManagerBase::refreshVideoRenderEffectQueues(Graphic* graphic) {
    auto departed = refreshQueue(queue_, "veffect");
    // Departed effects are no longer in the queue, so this is the last point here at which their
    // GPU objects can be released with the graphic at hand.
    for (auto& effect : departed) effect->getVideoEffect()->deleteGpuResource(graphic);
    stopAbandoned(departed);
}

void VideoEffectManagerBase::tickImage(VideoCommRenderEnv& env, int64_t t, int64_t duration) {
    refreshVideoRenderEffectQueues(env.graphic);
    for (auto& [effect, video, group] : queue_.entries) {
        if (effect->isEnabled() || effect->isBound()) {
            // The answer is dropped: this tick only prepares or releases, and drawing ticks again.
            video->tickSource(env, t, duration);
        } else {
            video->deleteGpuResource(env.graphic);
        }
    }
}

bool VideoEffectManagerBase::needRenderWhenPause(VideoCommRenderEnv& env, int64_t t,
                                                 int64_t duration) {
    // A stale queue counts as a change by itself, since added or removed effects do not show in
    // its entries yet.
    return isStale(queue_) || std::ranges::any_of(queue_.entries, [&](auto& entry) {
               return entry.as->needRenderWhenPause(env, t, duration);
           });
}

bool VideoEffectManagerBase::propertiesChanged() {
    return isStale(queue_) || std::ranges::any_of(queue_.entries, [](auto& entry) {
               return entry.as->propertiesChanged();
           });
}

void VideoEffectManagerBase::deleteGpuResource(Graphic* graphic) {
    for (auto& entry : queue_.entries) entry.as->deleteGpuResource(graphic);
}

}  // namespace duzevuzuve
