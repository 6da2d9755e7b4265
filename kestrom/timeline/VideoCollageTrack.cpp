/*
 * Plays the clips of a track together and joins their pictures through a collage. For a frame,
 * each clip that has a picture is drawn into a render target of its own, and the list of textures,
 * in slot order, goes to the collage, which draws the final picture. A new collage is set under
 * the lock and raises a flag; the render thread takes it over at its next frame, and the flag asks
 * for such a frame even in a pause.
 */
#include "kestrom/timeline/VideoCollageTrack.h"

#include <algorithm>

#include "kestrom/timeline/Timeline.h"

namespace duzevuzuve {

std::shared_ptr<VideoCollage> VideoCollageTrack::createCollage(const std::string& name) {
    auto collage = VideoCollage::create(timeline_, name);
    std::unique_lock lock(mutex_);
    collage_ = collage;
    collageChanged_ = true;
    return collage;
}

int64_t VideoCollageTrack::updateClipTrackRangeLocked(int) {
    auto startOf = [](const Clip& clip) {
        return clip.hasCustomInPoint() ? clip.getTrackRange().getStartUs() : 0;
    };
    // No clip can be stretched before the common end is known, hence two loops. A clip of 3 s
    // without a start of its own and one of 4 s that starts at 1 s give an end of 5 s; the second
    // loop then lets them run 0-5 s and 1-5 s, with playing lengths of 5 s and 4 s.
    int64_t longest = 0;
    for (auto& clip : clips_.items) {
        AVTimeRange own(0, std::max(clip->getMinDuration(), clip->getWorkDuration()));
        own.moveToStart(startOf(*clip));
        clip->setTrackRange(own.getStartUs(), own.getEndUs(), false);
        longest = std::max(longest, clip->getTrackRange().getEndUs());
    }
    for (auto& clip : clips_.items) {
        int64_t start = startOf(*clip);
        clip->setTrackRange(start, longest, false);
        clip->setTrackClipRange(start, longest);
        clip->setPlayingPoint(0, AVTimeRange(start, longest).getDuration());
    }
    return longest;
}

MediaRenderState VideoCollageTrack::onRenderImage(VideoCommRenderEnv& env,
                                                  VideoCustomRenderInfo& info) {
    if (collageChanged_) {
        // The old collage gives up its GPU resources while the graphic is at hand. The flag falls
        // under the same lock that createCollage raises it under, so a collage set in the meantime
        // isn't missed.
        if (renderCollage_) renderCollage_->deleteGpuResource(env.graphic);
        std::unique_lock lock(mutex_);
        renderCollage_ = collage_;
        collageChanged_ = false;
    }
    MediaRenderState state;
    VideoCustomRenderInfo pictures(true, info.pts, info.duration, info.target, info.keep);
    for (auto& clip : videoClips_) {
        // One that isn't there yet keeps its slot.
        const size_t slot = pictures.images.size();
        pictures.images.push_back(nullptr);
        auto* video = clip->QueryVideoClip();
        if (!video || !video->tickImage(env, info.pts)) continue;
        KGLRenderTarget* target = getClipTarget(env.graphic, slot, video->getMediaAspect());
        if (!target) continue;
        auto result = renderClip(env, info, *video, target);
        if (!env.merge(result, state)) return state;
        pictures.images.back() = target->colorTexture.get();
    }
    clipTargets_.resize(pictures.images.size());  // without those of clips that are gone
    if (renderCollage_) {
        state.updateStateIfNeed(renderCollage_->render(env, pictures));
    } else {
        pictures.images.clear();
        pictures.directDraw(env);
    }
    return state;
}

// No larger than the clip is seen. One without a slot is drawn all the same: its sound waits for
// its first picture.
KGLRenderTarget* VideoCollageTrack::getClipTarget(Graphic* graphic, size_t slot, float aspect) {
    KGL::Extent2D size;
    if (renderCollage_)
        size = renderCollage_->getShownSize(int(slot), aspect, graphic->getCanvasSize());
    if (size.width == 0) size = {2, 2};
    if (slot >= clipTargets_.size()) clipTargets_.resize(slot + 1);
    auto& target = clipTargets_[slot];
    // Targets are kept from frame to frame and made anew only when the shown size changes, as it
    // can with another collage.
    if (!target || target->size != size)
        target = graphic->getKGLGraphic()->createRenderTarget(size);
    return target.get();
}

void VideoCollageTrack::onTickImage(VideoCommRenderEnv& env, int64_t pts, int64_t duration) {
    if (renderCollage_) renderCollage_->tickSource(env, pts, duration);
}

bool VideoCollageTrack::onNeedRenderWhenPause(VideoCommRenderEnv& env, int64_t pts,
                                              int64_t duration) {
    return collageChanged_ ||
           (renderCollage_ && renderCollage_->needRenderWhenPause(env, pts, duration));
}

void VideoCollageTrack::onDeleteGpuResource(Graphic* graphic) {
    clipTargets_.clear();
    if (renderCollage_) renderCollage_->deleteGpuResource(graphic);
}

void VideoCollageTrack::onStopVideoRender() {
    // Raised so that the next render start takes collage_ over again; otherwise renderCollage_
    // would stay null and the track black.
    collageChanged_ = true;
    renderCollage_ = nullptr;
    clipTargets_.clear();
}

}  // namespace duzevuzuve
