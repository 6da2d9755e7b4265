#pragma once

#include <optional>
#include <vector>

#include "kestrom/timeline/Track.h"
#include "kestrom/timeline/VideoClip.h"

namespace duzevuzuve {

enum VideoTrackType {
    kVideoTrackMain = 0,     // clips in sequence, with transitions: the base of the frame
    kVideoTrackPIP = 1,      // clips that float over the frame among the stickers
    kVideoTrackCollage = 2,  // clips that play side by side: a base as well
};

// A track with pictures. Times given to its render operations are the timeline's, in microseconds;
// those that it passes on to its kinds and its clips count from its start.
class VideoTrack : public Track {
public:
    using Track::Track;

    static std::shared_ptr<VideoTrack> CreateVideoTrack(std::weak_ptr<Timeline> timeline,
                                                        VideoTrackType type);

    virtual VideoTrackType getVideoTrackType() const = 0;
    VideoTrack* QueryVideoTrack() override { return this; }

    std::shared_ptr<VideoClip> addCameraClip();
    // Asks for the track's next picture, which comes as the event ("captureFrame", returned id).
    int captureFrame();

    // Video render thread. tickImage answers whether the track is to be drawn at pts; if it isn't,
    // its clips prepare or release their decoders.
    bool tickImage(VideoCommRenderEnv& env, int64_t pts, int64_t duration);
    MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info);
    bool needRenderWhenPause(VideoCommRenderEnv& env, int64_t pts, int64_t duration);
    void deleteGpuResource(Graphic* graphic);
    void stopVideoRender();

protected:
    std::shared_ptr<Clip> createClip() override;

    // Draws the track into the record's target; the record is in the track's time.
    virtual MediaRenderState onRenderImage(VideoCommRenderEnv& env,
                                           VideoCustomRenderInfo& info) = 0;
    virtual void onTickImage(VideoCommRenderEnv& env, int64_t pts, int64_t duration) {}
    virtual bool onNeedRenderWhenPause(VideoCommRenderEnv& env, int64_t pts, int64_t duration) {
        return false;
    }
    virtual void onDeleteGpuResource(Graphic* graphic) {}
    virtual void onStopVideoRender() {}

    // Draws a clip in place of what the target shows; a clip without a picture gives black.
    MediaRenderState renderClip(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                VideoClip& clip, KGLRenderTarget* target);
    void refreshVideoClips(Graphic* graphic);
    void serveCapture(VideoCommRenderEnv& env, KGLRenderTarget* target);

    RenderSnapshot<Clip> videoClips_;  // the video render thread's

private:
    std::atomic<int> captureRequested_ = 0;
    int captureServed_ = 0;
    // The clips at the play point, found when a paused preview first asks after a picture.
    std::optional<std::vector<VideoClip*>> pausedAt_;
};

}  // namespace duzevuzuve
