#pragma once

#include <atomic>

#include "kestrom/core/Snapshot.h"
#include "kestrom/effects/PreNormVideoEffectMgr.h"
#include "kestrom/graphics/MediaTextureManager.h"
#include "kestrom/graphics/TargetStores.h"
#include "kestrom/media/clip/SourceAttributes.h"

namespace duzevuzuve {

class Timeline;
class VideoClip;
class VideoNormalizeEffect;

// Makes a clip's picture out of its decoded one. Times are microseconds in the clip's time.
//
// On the main track the picture is placed on the canvas first, so that the clip's effects cover the
// canvas; drawn over other content, the clip gets its effects in its own size:
//     decoded -> adjust, enhance, ... -> normalise -> effects      (opaque)
//     decoded -> adjust, enhance, ... -> effects -> normalise      (over others)
class VideoClipRenderContext {
public:
    explicit VideoClipRenderContext(const std::shared_ptr<VideoClip>& clip);

    // Any thread.
    std::shared_ptr<VideoEffect> getBindEffect(const std::string& name) const;
    std::shared_ptr<VideoEffectMgrWithBoundEffect> getEffectMgr(bool beforeNormalise) const;
    void setVideoAttribute(const SourceVideoRawAttribute& attribute) { attribute_.set(attribute); }
    void setClipRange(int64_t start, int64_t end);
    void seek(const PlayPeriod& period, bool preview);
    void stopAllDec();
    // Asks for the picture that the next frame uses, before or after it is placed on the canvas. It
    // comes as the event ("captureFrame", returned id).
    int captureFrame(bool normalised);

    // Video render thread.
    void updateTextureFromSource(VideoCommRenderEnv& env, SourceVideoRenderTarget& target,
                                 const VideoCustomRenderInfo& info);
    MediaRenderState renderImage(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info);
    void tickImage(VideoCommRenderEnv& env, int64_t t, int64_t duration);
    bool needRenderWhenPause(VideoCommRenderEnv& env, int64_t t, int64_t duration);
    void deleteGpuResource(Graphic* graphic);
    void releaseRenderEffects();

private:
    // A request is open while the two differ.
    struct Capture {
        std::atomic<int> requested = 0;
        int served = 0;

        bool pending() const { return requested != served; }
        // The id to serve now, or 0.
        int take() {
            int id = requested;
            return std::exchange(served, id) != id ? id : 0;
        }
    };

    KGL::Extent2D getShownSize(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info);
    MediaRenderState preNormalise(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                  int rawCapture);
    MediaRenderState renderOverOthers(VideoCommRenderEnv& env, VideoCustomRenderInfo& info);

    const std::weak_ptr<Timeline> timeline_;
    MediaTextureManager textures_;
    Snapshot<SourceVideoRawAttribute> attribute_;  // of the current media

    const std::shared_ptr<PreNormVideoEffectMgr> preNormEffects_;
    const std::shared_ptr<VideoEffectMgrWithBoundEffect> effects_;
    const std::shared_ptr<VideoNormalizeEffect> normalize_;  // also bound to effects_
    FixAspectTargetStore effectStore_;

    Capture rawCapture_;
    Capture normalisedCapture_;
};

}  // namespace duzevuzuve
