/*
 * Collects the effects that draw at a given time and runs them as a chain, each reading what the
 * one before it drew. getRenderContext brings the queue up to date and ticks the effects, and
 * renderImageWithEffects then draws those that answered yes. A single effect draws straight into
 * the caller's target, while longer chains alternate between that target and a backup, with a
 * third target when existing content has to survive. Both steps belong to the same frame, since
 * the context holds plain pointers into the queue.
 */
#include "kestrom/effects/VideoEffectManager.h"

namespace duzevuzuve {

std::shared_ptr<AVCommonEffect> VideoEffectManager::createEffect(const std::string& type) {
    auto effect = VideoEffect::CreateVideoEffect(host_, type);
    // An unknown type gives null, which is passed on without an owner being set.
    if (effect) setEffectOwner(*effect);
    return effect;
}

void VideoEffectManager::addIfWorking(VideoCommRenderEnv& env, int64_t t, int64_t duration,
                                      VideoEffect& effect, VEMRenderContext& out) {
    // A disabled effect that is not bound gives up its GPU objects instead of being ticked. This
    // runs on every frame, and the base class returns early once it has released.
    if (!effect.isEnabled() && !effect.isBound()) {
        effect.deleteGpuResource(env.graphic);
    } else if (effect.tickSource(env, t, duration)) {
        out.push_back(&effect);
    }
}

void VideoEffectManager::getWorkingEffects(VideoCommRenderEnv& env, int64_t t, int64_t duration,
                                           VEMRenderContext& out) {
    for (auto& entry : queue_.entries) addIfWorking(env, t, duration, *entry.as, out);
}

VEMRenderContext VideoEffectManager::getRenderContext(VideoCommRenderEnv& env, int64_t t,
                                                      int64_t duration) {
    // Must come before the pointers are collected, as a refresh takes departed effects out of the
    // queue.
    refreshVideoRenderEffectQueues(env.graphic);
    VEMRenderContext working;
    getWorkingEffects(env, t, duration, working);
    return working;
}

MediaRenderState VideoEffectManager::renderImage(VideoCommRenderEnv& env,
                                                 VideoCustomRenderInfo& info) {
    return renderImageWithContext(env, info, getRenderContext(env, info.pts, info.duration));
}

MediaRenderState VideoEffectManager::renderImageWithEffects(VideoCommRenderEnv& env,
                                                            VideoCustomRenderInfo& info,
                                                            const VEMRenderContext& working,
                                                            bool passThrough,
                                                            const EffectCallback& callback) {
    // With no working effects this state is returned as it is, and its rendered = false is what
    // lets passThrough copy the picture.
    MediaRenderState state{MediaRenderStatus::kRendered, false};
    if (working.size() == 1) {
        state = working[0]->render(env, info);
        if (callback) callback(*working[0], info, state);
    } else if (working.size() > 1) {
        state = renderChain(env, info, working, callback);
    }
    // Also covers a chain in which every effect declined to draw. A status that is not available
    // skips the copy and goes back to the caller.
    if (passThrough && !state.rendered && availMediaRenderStatus(state.status)) {
        info.directDraw(env);
        state.rendered = true;
    }
    return state;
}

// The effects draw in turn into the backup target and the final one, so that the last of them ends
// in the caller's target:
//     input -> backup -> target        input -> target -> backup -> target
// While the caller's target has content to keep, only the last effect may touch it; a middle target
// takes its place before.
MediaRenderState VideoEffectManager::renderChain(VideoCommRenderEnv& env,
                                                 const VideoCustomRenderInfo& info,
                                                 const VEMRenderContext& working,
                                                 const EffectCallback& callback) {
    auto backup = backupStore_.getTarget(env.graphic, info.target);
    auto mid = getMidTarget(env, info, working);
    KGLRenderTarget* final = mid ? mid.get() : info.target;
    // A middle target holds nothing worth keeping, so keep applies only when final is the caller's
    // own target.
    bool finalKeep = info.keep && !mid;

    MediaRenderState state{MediaRenderStatus::kRendered, false};
    VideoCustomRenderInfo local = info;
    // Since targets alternate, the parity of the count picks the first one. Three effects go
    // final, backup, target; four go backup, final, backup, target.
    if (working.size() % 2 == 1) {
        local.setTarget(final, finalKeep);
    } else {
        local.setTarget(backup.get(), false);
    }

    KGLRenderTarget* last = nullptr;
    for (size_t i = 0; i < working.size(); ++i) {
        auto result = working[i]->render(env, local);
        state.updateStatusIfNeed(result.status);
        if (callback) callback(*working[i], local, result);
        // A result that env does not accept ends the chain, and rendered is taken back even if
        // earlier effects drew, so a half-finished picture does not count as drawn.
        if (!env.accepts(result)) {
            state.rendered = false;
            return state;
        }
        if (!result.rendered) continue;  // the next effect draws from the same picture

        state.rendered = true;
        last = local.target;
        // The next effect reads what was just drawn, so its target must be a different one, which
        // the choice below sees to.
        local.restartImages(last->colorTexture.get());
        bool nextIsLast = i + 2 == working.size();
        // This is where a chain with a middle target moves over to the caller's. If the caller's
        // target was drawn last, it is now the input and cannot be the output too.
        if (nextIsLast && last != info.target) {
            local.setTarget(info.target, info.keep);
        } else if (last == backup.get()) {
            local.setTarget(final, finalKeep);
        } else {
            local.setTarget(backup.get(), false);
        }
    }
    // An effect that did not draw upsets the alternation. If the second of three declines, the
    // first has drawn into the target and the third ends in the backup, so the result is copied
    // over.
    if (last && last != info.target) {
        local.setTarget(info.target, info.keep);
        local.directDraw(env);
    }
    return state;
}

std::shared_ptr<KGLRenderTarget> VideoEffectManager::getMidTarget(VideoCommRenderEnv& env,
                                                                  const VideoCustomRenderInfo& info,
                                                                  const VEMRenderContext& working) {
    // Two effects need no middle target even with keep, because the first draws into the backup
    // and only the second touches the caller's target.
    if (info.keep && working.size() >= 3) return midStore_.getTarget(env.graphic, info.target);
    midStore_.deleteGpuResource(env.graphic);
    return nullptr;
}

void VideoEffectManager::deleteGpuResource(Graphic* graphic) {
    VideoEffectManagerBase::deleteGpuResource(graphic);
    backupStore_.deleteGpuResource(graphic);
    midStore_.deleteGpuResource(graphic);
}

}  // namespace duzevuzuve
