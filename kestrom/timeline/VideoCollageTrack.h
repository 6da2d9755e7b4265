#pragma once

#include "kestrom/templates/VideoCollage.h"
#include "kestrom/timeline/VideoTrack.h"

namespace duzevuzuve {

// Clips that play at the same time and are joined into one picture by a collage, whose slots they
// fill in list order.
class VideoCollageTrack : public VideoTrack {
public:
    using VideoTrack::VideoTrack;

    VideoTrackType getVideoTrackType() const override { return kVideoTrackCollage; }

    // Null for an unknown name; the track is black then, as it is before the first call.
    std::shared_ptr<VideoCollage> createCollage(const std::string& name);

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
    KGLRenderTarget* getClipTarget(Graphic* graphic, size_t slot, float aspect);

    std::shared_ptr<VideoCollage> collage_;  // under the track's lock
    std::atomic<bool> collageChanged_ = false;
    std::shared_ptr<VideoCollage> renderCollage_;  // this and the next: the video render thread's
    std::vector<std::shared_ptr<KGLRenderTarget>> clipTargets_;
};

}  // namespace duzevuzuve
