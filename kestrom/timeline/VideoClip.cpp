/*
 * Creates clips that have a picture and settles for each frame whether one is drawn, prepared or
 * released. Track times become clip times here, by subtracting the start of the track range,
 * before they reach the render context that runs the clip's effects. The source target holds the
 * decoded picture between frames; ticking clears it once the clip is out of reach.
 */
#include "kestrom/timeline/VideoClip.h"

#include "kestrom/timeline/CameraClip.h"
#include "kestrom/timeline/StandardVideoClip.h"
#include "kestrom/timeline/Timeline.h"
#include "kestrom/timeline/VideoClipSticker.h"

namespace duzevuzuve {

std::shared_ptr<VideoClip> VideoClip::CreateVideoClip(std::weak_ptr<Timeline> timeline,
                                                      std::weak_ptr<Track> track, bool camera) {
    std::shared_ptr<VideoClip> clip;
    if (camera) {
        clip = std::make_shared<CameraClip>(std::move(timeline), std::move(track));
    } else {
        clip = std::make_shared<StandardVideoClip>(std::move(timeline), std::move(track));
    }
    // Must follow make_shared: the render context needs a shared pointer to the clip, which a
    // constructor can't give. Until then context_ is null, and the other methods use it unchecked.
    clip->createEffectMgr();
    return clip;
}

void VideoClip::createEffectMgr() {
    Clip::createEffectMgr();
    context_ = std::make_shared<VideoClipRenderContext>(sharedFrom(this));
}

void VideoClip::swapMediaSource(VideoClipSticker& sticker) {
    if (getType() == kClipTypeCamera) return;
    ChangeableMediaSource::switchContent(getMediaSource(), sourceTarget_, sticker.getMediaSource(),
                                         sticker.getVideoTarget());
    // Both sides are refreshed only after the switch, so each works with the media it now holds.
    onSetFilePath();
    reportDurationChanged();
    sticker.refreshMediaInfo();
}

void VideoClip::setOutAspect(float aspect) {
    outAspect_ = aspect;
    if (const auto timeline = getTimeline()) timeline->redraw();
}

void VideoClip::onSeek(const PlayPeriod& period, bool preview) {
    AVTimeRange range = getTrackRange();
    // Before the clip the time is negative: a seek to 2 s for a clip at 5 s passes on -3 s. From
    // the clip's end on, nothing is passed.
    if (period.start < range.getEndUs()) {
        context_->seek({period.serial, period.start - range.getStartUs()}, preview);
    }
}

void VideoClip::onUpdateTrackClipRange(const AVTimeRange& inClipTime) {
    context_->setClipRange(inClipTime.getStartUs(), inClipTime.getEndUs());
}

bool VideoClip::tickImage(VideoCommRenderEnv& env, int64_t pts, bool near) {
    AVLossyTimeRange range(getTrackRange());
    if (range.getRange().isInRange(pts)) return true;
    if (!near) {
        if (auto render = getMediaSource().getVideoRender(nullptr))
            render->activeStream(false, true);
        // The fixed time shows the effects a clip that is far off, even if pts is just before its
        // start.
        context_->tickImage(env, -kFarthestUs, range.getRange().getDuration());
        releaseImage(env.graphic);
        return false;
    }

    int64_t clipTime = pts - range.getRange().getStartUs();
    if (auto render = getMediaSource().getVideoRender(nullptr)) {
        // Decoding starts ahead of the clip and stops after it.
        render->prepareOnRenderThread(toSourcePoint(env.playPoint, clipTime), *env.states);
    }
    context_->tickImage(env, clipTime, range.getRange().getDuration());
    if (!range.getRetentionRange().isInRange(pts)) releaseImage(env.graphic);
    return false;
}

void VideoClip::releaseImage(Graphic* graphic) {
    // Drops the decoded picture too, which deleteGpuResource alone keeps.
    sourceTarget_->clear();
    deleteGpuResource(graphic);
}

bool VideoClip::needRenderWhenPause(VideoCommRenderEnv& env, int64_t pts) {
    AVTimeRange range = getTrackRange();
    return range.isInRange(pts) &&
           context_->needRenderWhenPause(env, pts - range.getStartUs(), range.getDuration());
}

// Keeps the decoded picture: its source gives it only once, and another window may want it again.
void VideoClip::deleteGpuResource(Graphic* graphic) {
    context_->deleteGpuResource(graphic);
    targetStore_.deleteGpuResource(graphic);
}

}  // namespace duzevuzuve
