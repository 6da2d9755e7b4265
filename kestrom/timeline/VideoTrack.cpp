/*
 * Creates the kinds of video track and does what they share on the render thread. renderImage
 * takes over the current clip list, converts the time to the track's own and lets the kind draw
 * through onRenderImage; tickImage does the same preparation for a track that isn't shown at the
 * moment. Clips are used through a snapshot, so the list can be edited while a frame is drawn. A
 * captured frame is requested by id and served after a picture was drawn.
 */
#include "kestrom/timeline/VideoTrack.h"

#include <algorithm>

#include "kestrom/timeline/Timeline.h"
#include "kestrom/timeline/VideoCollageTrack.h"
#include "kestrom/timeline/VideoMainTrack.h"
#include "kestrom/timeline/VideoPIPTrack.h"

namespace duzevuzuve {

std::shared_ptr<VideoTrack> VideoTrack::CreateVideoTrack(std::weak_ptr<Timeline> timeline,
                                                         VideoTrackType type) {
    std::shared_ptr<VideoTrack> track;
    switch (type) {
        case kVideoTrackMain:
            track = std::make_shared<VideoMainTrack>(std::move(timeline));
            break;
        case kVideoTrackPIP:
            track = std::make_shared<VideoPIPTrack>(std::move(timeline));
            break;
        case kVideoTrackCollage:
            track = std::make_shared<VideoCollageTrack>(std::move(timeline));
            break;
    }
    track->createEffectMgr();
    return track;
}

std::shared_ptr<Clip> VideoTrack::createClip() {
    return VideoClip::CreateVideoClip(timeline_, sharedFrom(this), false);
}

std::shared_ptr<VideoClip> VideoTrack::addCameraClip() {
    auto clip = VideoClip::CreateVideoClip(timeline_, sharedFrom(this), true);
    insertClip(clip, -1);
    return clip;
}

int VideoTrack::captureFrame() {
    auto timeline = getTimeline();
    if (!timeline) return 0;
    // A second request before the next picture replaces the first, so only the later id is served.
    return captureRequested_ = timeline->nextCaptureId();
}

void VideoTrack::serveCapture(VideoCommRenderEnv& env, KGLRenderTarget* target) {
    // Read once, as another request may come at any moment. With 5 requested and 4 served, the
    // exchange yields 4 and the frame is captured; at the next frame it yields 5 and nothing
    // happens.
    int id = captureRequested_;
    if (std::exchange(captureServed_, id) == id) return;
    env.graphic->getKGLGraphic()->captureFrame(target, env.reporter, id);
}

void VideoTrack::refreshVideoClips(Graphic* graphic) {
    // These are plain pointers into the snapshot, which may drop their clips in the next step.
    pausedAt_.reset();
    for (auto& clip : videoClips_.refresh(clips_, mutex_)) {
        if (auto* video = clip->QueryVideoClip()) video->deleteGpuResource(graphic);
        // A count of 1 means that only this list still holds the clip, so nobody else can need its
        // decoder.
        if (clip.use_count() == 1) clip->stopDec();
    }
}

bool VideoTrack::tickImage(VideoCommRenderEnv& env, int64_t pts, int64_t duration) {
    checkMaxEnd(duration);
    AVTimeRange range = getEffectiveRange();
    if (range.isInRange(pts)) return true;

    refreshVideoClips(env.graphic);
    // Negative before the track starts: at 8 s, a track that starts at 10 s gives its clips -2 s,
    // from which they can tell how far off they are.
    int64_t local = pts - range.getStartUs();
    for (auto& clip : videoClips_) {
        if (auto* video = clip->QueryVideoClip()) video->tickImage(env, local);
    }
    onTickImage(env, local, range.getDuration());
    return false;
}

MediaRenderState VideoTrack::renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    checkMaxEnd(info.duration);
    refreshVideoClips(env.graphic);
    AVTimeRange range = getEffectiveRange();
    VideoCustomRenderInfo local(info.opaque, info.pts - range.getStartUs(), range.getDuration(),
                                info.target, info.keep);
    auto state = onRenderImage(env, local);
    if (state.rendered) serveCapture(env, info.target);
    return state;
}

MediaRenderState VideoTrack::renderClip(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                        VideoClip& clip, KGLRenderTarget* target) {
    VideoCustomRenderInfo local(true, info.pts, info.duration, target, false);
    auto state = clip.renderImage(env, local);
    // Without a picture the target would still show an earlier one, so it is cleared and counts as
    // drawn. If the status is not an acceptable one, the state goes back unchanged for the
    // caller's merge to judge.
    if (!state.rendered && availMediaRenderStatus(state.status)) {
        env.graphic->getKGLGraphic()->clearRenderTargetColor(target, clearColor(true));
        state.rendered = true;
    }
    return state;
}

bool VideoTrack::needRenderWhenPause(VideoCommRenderEnv& env, int64_t pts, int64_t duration) {
    checkMaxEnd(duration);
    AVTimeRange range = getEffectiveRange();
    if (!range.isInRange(pts)) return false;
    // A changed clip list or an open capture can only be dealt with by drawing a frame.
    if (videoClips_.isStale(clips_) || captureRequested_ != captureServed_) return true;

    int64_t local = pts - range.getStartUs();
    if (!pausedAt_) {
        // Set even if no clip is found, so that an empty result is remembered too and the search
        // isn't repeated until the next refresh.
        pausedAt_.emplace();
        for (auto& clip : videoClips_) {
            auto* video = clip->QueryVideoClip();
            if (video && video->getTrackRange().isInRange(local)) pausedAt_->push_back(video);
        }
    }
    return std::ranges::any_of(*pausedAt_,
                               [&](auto* clip) { return clip->needRenderWhenPause(env, local); }) ||
           onNeedRenderWhenPause(env, local, range.getDuration());
}

void VideoTrack::deleteGpuResource(Graphic* graphic) {
    for (auto& clip : videoClips_) {
        if (auto* video = clip->QueryVideoClip()) video->deleteGpuResource(graphic);
    }
    onDeleteGpuResource(graphic);
}

void VideoTrack::stopVideoRender() {
    // Dropped before the snapshot lets go of the clips that these pointers lead to.
    pausedAt_.reset();
    for (auto& clip : videoClips_.release()) {
        if (auto* video = clip->QueryVideoClip()) video->stopVideoRender();
        if (clip.use_count() == 1) clip->stopDec();
    }
    onStopVideoRender();
}

}  // namespace duzevuzuve
