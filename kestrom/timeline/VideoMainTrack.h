#pragma once

#include "kestrom/effects/VideoEffectManager.h"
#include "kestrom/timeline/TransitionManager.h"
#include "kestrom/timeline/VideoTrack.h"

namespace duzevuzuve {

// The main sequence of the timeline: every clip is drawn into a picture of its own, and the
// transition manager joins those pictures.
class VideoMainTrack : public VideoTrack {
public:
    using VideoTrack::VideoTrack;

    VideoTrackType getVideoTrackType() const override { return kVideoTrackMain; }

    std::shared_ptr<TransitionManager> getTransitionMgr() const { return transitions_; }
    std::shared_ptr<VideoEffectManager> getVideoEffectMgr() const { return effects_; }
    // Whether a clip has a transition of its own: after it or, with front, before it.
    bool hasTransition(uint32_t clipId, bool front) const;

protected:
    void createEffectMgr() override;
    void onRemovedClipLocked(Clip& clip) override;
    void onSplitClipLocked(Clip& first, const std::shared_ptr<Clip>& second) override;
    TransitionInfo getTransitionInfo(uint32_t clipId) const override;
    void setTransitionRange(uint32_t clipId, int64_t start, int64_t end) override;
    void onSeek(const PlayPeriod& period, bool preview) override;
    void onStopAllDec() override;

    MediaRenderState onRenderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;
    bool onNeedRenderWhenPause(VideoCommRenderEnv& env, int64_t pts, int64_t duration) override;
    void onDeleteGpuResource(Graphic* graphic) override;
    void onStopVideoRender() override;

private:
    MediaRenderState renderClips(VideoCommRenderEnv& env, VideoCustomRenderInfo& info);

    std::shared_ptr<VideoEffectManager> effects_;  // over all clips and their transitions
    std::shared_ptr<TransitionManager> transitions_;
};

}  // namespace duzevuzuve
