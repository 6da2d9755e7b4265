#pragma once

#include "kestrom/timeline/StickerManager.h"
#include "kestrom/timeline/VideoTrack.h"

namespace duzevuzuve {

// Clips that float over the frame. The sticker manager stacks them among the stickers, so they are
// listed and drawn one by one.
class VideoPIPTrack : public VideoTrack {
public:
    using VideoTrack::VideoTrack;

    VideoTrackType getVideoTrackType() const override { return kVideoTrackPIP; }

    // Video render thread. The record is in the timeline's time.
    void getWorkingPIP(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                       std::vector<SortableStickerElement>& elements);
    MediaRenderState renderPIP(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                               VideoClip& clip);

protected:
    // Draws all clips over each other, without stickers in between.
    MediaRenderState onRenderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;
};

}  // namespace duzevuzuve
