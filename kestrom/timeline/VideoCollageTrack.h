#pragma once

#include "kestrom/effects/EffectFactory.h"
#include "kestrom/timeline/VideoTrack.h"

namespace duzevuzuve {

class VideoCollageTrack;
using CollageFactory = EffectFactory<VideoEffect, VideoCollageTrack>;

// Clips that play at the same time and are joined into one picture by a collage effect, which gets
// them in list order.
class VideoCollageTrack : public VideoTrack {
public:
    using VideoTrack::VideoTrack;

    VideoTrackType getVideoTrackType() const override { return kVideoTrackCollage; }

    // Null for an unknown name; the track is black then, as it is before the first call.
    std::shared_ptr<VideoEffect> createCollage(const std::string& name);

protected:
    // Every clip runs from its own start to the end of the longest one:
    //     [ clip 0 ======|- - - ]
    //     [ clip 1 =============]
    //          [ clip 2 ===|- - ]
    int64_t updateClipTrackRangeLocked(int first) override;

    MediaRenderState onRenderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;
    void onTickImage(VideoCommRenderEnv& env, int64_t pts, int64_t duration) override;
    bool onNeedRenderWhenPause(VideoCommRenderEnv& env, int64_t pts, int64_t duration) override;
    void onDeleteGpuResource(Graphic* graphic) override;
    void onStopVideoRender() override;

private:
    std::shared_ptr<VideoEffect> collage_;  // under the track's lock
    std::atomic<bool> collageChanged_ = false;
    std::shared_ptr<VideoEffect> renderCollage_;  // the video render thread's
};

}  // namespace duzevuzuve
