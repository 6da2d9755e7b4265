/*
 * Turns a clip's decoded picture into the one on the canvas, using two effect managers: one works
 * before the placement, the other holds the placement itself. On the render thread
 * updateTextureFromSource fills the textures, then renderImage reads them and runs both stages.
 * Seeks, ranges and ticks go to both managers alike, so their clocks agree. A capture is only
 * noted when it is asked for; rendering serves it later.
 */
#include "kestrom/timeline/VideoClipRenderContext.h"

#include <algorithm>

#include "kestrom/core/SizeUtils.h"
#include "kestrom/effects/VideoAdjustEffect.h"
#include "kestrom/effects/VideoEnhanceEffect.h"
#include "kestrom/effects/VideoNormalizeEffect.h"
#include "kestrom/timeline/Timeline.h"
#include "kestrom/timeline/VideoClip.h"

namespace duzevuzuve {

// The normaliser is bound to effects_ and also kept by itself, because renderOverOthers has to
// take it out of the list and run it last.
VideoClipRenderContext::VideoClipRenderContext(const std::shared_ptr<VideoClip>& clip)
    : timeline_(clip->getTimeline()),
      preNormEffects_(std::make_shared<PreNormVideoEffectMgr>(timeline_)),
      effects_(std::make_shared<VideoEffectMgrWithBoundEffect>(timeline_)),
      normalize_(std::make_shared<VideoNormalizeEffect>(timeline_)) {
    normalize_->setBound(true);
    effects_->addBoundEffect(normalize_);

    // The callbacks hold the clip weakly. The clip owns this context, which owns the effects, so a
    // shared pointer in them would keep the clip alive for good. Once the clip is gone, times pass
    // through unchanged.
    const auto sourceClock = [owner = std::weak_ptr(clip)](int64_t t) {
        const auto alive = owner.lock();
        return alive ? alive->clipTimeToMediaTime(t) : t;
    };
    effects_->setSourceClock(sourceClock);
    preNormEffects_->setSourceClock(sourceClock);
    // The clip's place on the timeline: its range on the track, moved by the track's own start. A
    // clip at 2 to 5 s on a track that starts at 10 s gives 12 to 15 s. Without a clip or track it
    // is an empty range.
    const auto place = [owner = std::weak_ptr(clip)] {
        const auto alive = owner.lock();
        const auto track = alive ? alive->getTrack() : nullptr;
        if (!track) return AVTimeRange(0, 0);
        AVTimeRange range = alive->getTrackRange();
        range.shiftRange(track->getTimelineRange().getStartUs());
        return range;
    };
    effects_->setPlace(place);
    preNormEffects_->setPlace(place);

    preNormEffects_->addBoundEffect(std::make_shared<VideoAdjustEffect>(timeline_));
    auto enhance = std::make_shared<VideoEnhanceEffect>(timeline_);
    enhance->setEnable(false);
    preNormEffects_->addBoundEffect(std::move(enhance));
}

std::shared_ptr<VideoEffect> VideoClipRenderContext::getBindEffect(const std::string& name) const {
    auto effect = effects_->getBindEffect(name);
    return effect ? effect : preNormEffects_->getBindEffect(name);
}

std::shared_ptr<VideoEffectMgrWithBoundEffect> VideoClipRenderContext::getEffectMgr(
    bool beforeNormalise) const {
    return beforeNormalise ? preNormEffects_ : effects_;
}

void VideoClipRenderContext::setClipRange(int64_t start, int64_t end) {
    effects_->setClipRange(start, end);
    preNormEffects_->setClipRange(start, end);
}

void VideoClipRenderContext::seek(const PlayPeriod& period, bool preview) {
    effects_->seek(period, preview);
    preNormEffects_->seek(period, preview);
}

void VideoClipRenderContext::stopAllDec() {
    effects_->stopAllDec();
    preNormEffects_->stopAllDec();
}

int VideoClipRenderContext::captureFrame(bool normalised) {
    auto timeline = timeline_.lock();
    if (!timeline) return 0;
    // A later request replaces one that is still open: if 7 and then 8 are asked for before a
    // frame, only 8 is served. The answer 0 means that nothing was requested.
    int id = timeline->nextCaptureId();
    (normalised ? normalisedCapture_ : rawCapture_).requested = id;
    return id;
}

void VideoClipRenderContext::updateTextureFromSource(VideoCommRenderEnv& env,
                                                     SourceVideoRenderTarget& target,
                                                     const VideoCustomRenderInfo& info) {
    textures_.updateTexture(target, env.graphic, attribute_.get(), getShownSize(env, info));
}

// Effects before the placement, and captures, are for the picture in its own size.
KGL::Extent2D VideoClipRenderContext::getShownSize(VideoCommRenderEnv& env,
                                                   const VideoCustomRenderInfo& info) {
    // An empty extent asks for no particular size. A smaller upload is considered only for
    // software rendering, and a raw capture still open rules it out, so this has to run before
    // renderImage takes that request.
    if (!env.graphic->getKGLGraphic()->isSoftware() || rawCapture_.pending()) return {};
    if (!preNormEffects_->getRenderContext(env, info.pts, info.duration).empty()) return {};
    auto working = effects_->getRenderContext(env, info.pts, info.duration);
    // Over other content the effects run before the placement and need the full picture. One entry
    // is allowed for, as the normaliser is in this list too.
    if (!info.opaque && working.size() > 1) return {};
    const SourceVideoRawAttribute attribute = attribute_.get();
    KGL::Extent2D size = attribute.size;
    // The normaliser expects the size as displayed: 1920x1080 stored with a quarter turn becomes
    // 1080x1920.
    if (isQuarterTurned(attribute.orientation)) std::swap(size.width, size.height);
    return normalize_->getShownSize(env, info, size);
}

MediaRenderState VideoClipRenderContext::renderImage(VideoCommRenderEnv& env,
                                                     const VideoCustomRenderInfo& info) {
    VideoCustomRenderInfo local = info;
    local.restartImages(textures_.getTexture());
    int rawCapture = rawCapture_.take();
    if (local.images.empty()) {
        local.directDraw(env);
        return {};
    }
    // The effects get the time and state of the picture actually in the texture, which may differ
    // from the time that was asked for.
    local.sourcePts = textures_.getRawPts();
    local.sourceValid = textures_.hasImage();
    local.sourceStatus = textures_.getStatus();

    auto state = preNormalise(env, local, rawCapture);
    if (!env.accepts(state)) return state;
    auto* image = preNormEffects_->getPreNormImage(local, state);
    if (!image) return {MediaRenderStatus::kFailed, false};
    // From here on the result of the first stage is the only input, so the second stage never sees
    // the decoded picture beside it.
    local.restartImages(image);

    auto placed = info.opaque ? effects_->renderImage(env, local) : renderOverOthers(env, local);
    if (int id = normalisedCapture_.take()) {
        env.graphic->getKGLGraphic()->captureFrame(info.target, env.reporter, id);
    }
    // The status takes both stages into account, but only the second draws into the caller's
    // target, so it alone decides whether anything was rendered.
    state.updateStatusIfNeed(placed.status);
    state.rendered = placed.rendered;
    return state;
}

MediaRenderState VideoClipRenderContext::preNormalise(VideoCommRenderEnv& env,
                                                      const VideoCustomRenderInfo& info,
                                                      int rawCapture) {
    if (!rawCapture) return preNormEffects_->renderImageWithCallback(env, info, nullptr);

    // A cut-out picture counts as the raw one.
    auto* gpu = env.graphic->getKGLGraphic();
    bool captured = false;
    // The callback runs after each effect, so a cut-out is captured before later effects alter it.
    // If no matting effect rendered, the decoded picture is captured below instead.
    auto state = preNormEffects_->renderImageWithCallback(
        env, info, [&](auto& effect, auto& record, auto& result) {
            if (!result.rendered || !effect.QueryInterface("matting")) return;
            gpu->captureFrame(record.target, env.reporter, rawCapture);
            captured = true;
        });
    if (!captured) gpu->captureFrame(textures_.getTarget(), env.reporter, rawCapture);
    return state;
}

// Draws the clip's effects into a target of the picture's own aspect, then lets the normaliser
// place the result in the caller's target. Without the erase below the placement would run twice.
MediaRenderState VideoClipRenderContext::renderOverOthers(VideoCommRenderEnv& env,
                                                          VideoCustomRenderInfo& info) {
    auto working = effects_->getRenderContext(env, info.pts, info.duration);
    std::erase(working, normalize_.get());

    // With no other effects this stays as it is, and the input goes straight to the normaliser.
    MediaRenderState state{MediaRenderStatus::kRendered, false};
    if (!working.empty()) {
        auto* image = info.getImage(0);
        auto target = effectStore_.getTarget(env.graphic, getSizeRatio(image->size, kOrientation0));
        // A copy, so that info still has the caller's target when the normaliser draws.
        VideoCustomRenderInfo local = info;
        local.setTarget(target.get(), false);
        state = effects_->renderImageWithContext(env, local, working);
        if (!env.accepts(state)) return state;
        // If the effects drew nothing, the unchanged input is placed, not an unfilled target.
        if (state.rendered) info.restartImages(target->colorTexture.get());
    }
    auto placed = normalize_->render(env, info);
    placed.updateStatusIfNeed(state.status);
    return placed;
}

void VideoClipRenderContext::tickImage(VideoCommRenderEnv& env, int64_t t, int64_t duration) {
    effects_->tickImage(env, t, duration);
    preNormEffects_->tickImage(env, t, duration);
}

bool VideoClipRenderContext::needRenderWhenPause(VideoCommRenderEnv& env, int64_t t,
                                                 int64_t duration) {
    // A capture is served only while rendering, so an open one has to bring about a frame even
    // when playback is paused.
    return effects_->needRenderWhenPause(env, t, duration) ||
           preNormEffects_->needRenderWhenPause(env, t, duration) || rawCapture_.pending() ||
           normalisedCapture_.pending();
}

void VideoClipRenderContext::deleteGpuResource(Graphic* graphic) {
    textures_.destroyGraphicResource();
    effects_->deleteGpuResource(graphic);
    preNormEffects_->deleteGpuResource(graphic);
    effectStore_.deleteGpuResource(graphic);
}

void VideoClipRenderContext::releaseRenderEffects() {
    effects_->releaseRenderEffects();
    preNormEffects_->releaseRenderEffects();
}

}  // namespace duzevuzuve
