/*
 * Renders clips that follow each other, joins them with transitions and lays effects over the
 * result. A frame goes from renderClips, which draws the active clips, through the transition
 * manager to the target; if effects are active, it passes through a cached target first, which
 * they read. The same clip pass also tells each clip whether it is near enough to the play point
 * to have a decoder. Edits to the clip list are passed on to the transitions, which are found by
 * the id of the clip before them.
 */
#include "kestrom/timeline/VideoMainTrack.h"

#include <algorithm>

#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {
namespace {

// How many neighbours of the current clip may have decoders. Where clips are short, the seconds
// around it would hold dozens. A preview has to be in time; an export waits, and never goes back.
struct Neighbours {
    int before, after;
};
constexpr Neighbours kInPreview{2, 6};
constexpr Neighbours kInExport{0, 2};

}  // namespace

// Not a constructor's work: the transition manager gets a shared pointer to this track, which
// exists only once the track is owned by one. CreateVideoTrack therefore calls this after
// make_shared.
void VideoMainTrack::createEffectMgr() {
    Track::createEffectMgr();
    effects_ = std::make_shared<VideoEffectManager>(timeline_);
    transitions_ = std::make_shared<TransitionManager>(sharedFrom(this));
}

bool VideoMainTrack::hasTransition(uint32_t clipId, bool front) const {
    if (!front) return transitions_->hasTransitionByClipUuid(clipId);
    // A transition before a clip belongs to its predecessor, so the list is walked in pairs. With
    // clips 7, 8, 9, asking for the front of 8 looks up 7. Id 0 marks the end of the list; the
    // first clip has no predecessor and gives false.
    for (uint32_t i = 1, before = getClipUUidByIndex(0); before != 0; ++i) {
        uint32_t id = getClipUUidByIndex(i);
        if (id == clipId) return id != 0 && transitions_->hasTransitionByClipUuid(before);
        before = id;
    }
    return false;
}

void VideoMainTrack::onRemovedClipLocked(Clip& clip) {
    transitions_->removeTransitionByClipUuid(clip.GetID(), false);
}

void VideoMainTrack::onSplitClipLocked(Clip& first, const std::shared_ptr<Clip>& second) {
    // The transition sits at the end of the clip, and that end now belongs to the second half.
    transitions_->moveTransition(first.GetID(), second);
}

TransitionInfo VideoMainTrack::getTransitionInfo(uint32_t clipId) const {
    return transitions_->getTransitionInfoByClipUuid(clipId);
}

void VideoMainTrack::setTransitionRange(uint32_t clipId, int64_t start, int64_t end) {
    transitions_->setTransitionRangeByClipUUID(clipId, start, end);
}

void VideoMainTrack::onSeek(const PlayPeriod& period, bool preview) {
    if (period.start >= duration_) return;
    effects_->seek(period, preview);
    transitions_->seek(period, preview);
}

void VideoMainTrack::onStopAllDec() {
    effects_->stopAllDec();
    transitions_->stopAllDec();
}

MediaRenderState VideoMainTrack::onRenderImage(VideoCommRenderEnv& env,
                                               VideoCustomRenderInfo& info) {
    const auto effects = effects_->getRenderContext(env, info.pts, info.duration);
    if (effects.empty()) return renderClips(env, info);
    const auto picture = env.graphic->getCacheTarget();
    VideoCustomRenderInfo clips(info.opaque, info.pts, info.duration, picture.get(), false);
    MediaRenderState state = renderClips(env, clips);
    // Without a picture from the clips the effects would read whatever the cached target held
    // before.
    if (!state.rendered) return state;
    VideoCustomRenderInfo over(info.opaque, info.pts, info.duration, picture->colorTexture.get(),
                               info.target, info.keep);
    state.updateStateIfNeed(effects_->renderImageWithContext(env, over, effects));
    return state;
}

MediaRenderState VideoMainTrack::renderClips(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    std::vector<std::pair<int, VideoClip*>> active;
    const auto current = std::ranges::find_if(
        videoClips_, [&](auto& clip) { return clip->getTrackRange().getEndUs() > info.pts; });
    // With the current clip at 10, a preview keeps 8 to 16 and an export 10 to 12. Past the last
    // clip the position is the size of the list, so a preview with 5 clips still keeps 3 and 4.
    const int currentPosition = int(current - videoClips_.begin());
    const Neighbours kept = env.states->compiling() ? kInExport : kInPreview;
    for (int index = 0; auto& clip : videoClips_) {
        int position = index++;
        const bool near =
            position >= currentPosition - kept.before && position <= currentPosition + kept.after;
        auto* video = clip->QueryVideoClip();
        // Distant clips are ticked as well, since this is how they learn that they are no longer
        // near.
        if (video && video->tickImage(env, info.pts, near)) active.emplace_back(position, video);
    }
    const bool joined =
        active.size() > 1 || info.keep || transitions_->hasVideoTemplate(env.graphic);

    MediaRenderState state;
    VideoTransRenderInfo pictures(info.opaque, info.pts, info.duration, info.target, info.keep);
    std::vector<std::shared_ptr<KGLRenderTarget>> targets;  // held until they are joined
    for (auto [position, clip] : active) {
        auto* target =
            targets.emplace_back(clip->getTarget(env.graphic, clip->getOutAspect())).get();
        // A lone clip of the target's size can skip its own target and the copy. This is ruled out
        // when the target's content must be kept, because renderClip replaces what is there.
        if (!joined && target->size == info.target->size) {
            target = info.target;  // where the only clip would be copied to
            pictures.keep = true;
        }
        auto result = renderClip(env, info, *clip, target);
        if (!env.merge(result, state)) return state;
        pictures.pushRenderResult(position, clip->GetID(), clip->getTrackRange(),
                                  target->colorTexture.get());
    }
    state.updateStateIfNeed(transitions_->renderImage(env, pictures));
    return state;
}

bool VideoMainTrack::onNeedRenderWhenPause(VideoCommRenderEnv& env, int64_t pts, int64_t duration) {
    return transitions_->needRenderWhenPause(env, pts, duration) ||
           effects_->needRenderWhenPause(env, pts, duration);
}

void VideoMainTrack::onDeleteGpuResource(Graphic* graphic) {
    effects_->deleteGpuResource(graphic);
    transitions_->deleteGpuResource(graphic);
}

void VideoMainTrack::onStopVideoRender() {
    effects_->releaseRenderEffects();
    transitions_->stopVideoRender();
}

}  // namespace duzevuzuve
