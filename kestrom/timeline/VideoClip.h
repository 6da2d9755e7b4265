#pragma once

#include <atomic>

#include "kestrom/effects/VideoRenderInfo.h"
#include "kestrom/graphics/TargetStores.h"
#include "kestrom/timeline/Clip.h"
#include "kestrom/timeline/VideoClipRenderContext.h"

namespace duzevuzuve {

class VideoClipSticker;

// A clip with a picture. Times given to it are microseconds on the track.
class VideoClip : public Clip {
public:
    static std::shared_ptr<VideoClip> CreateVideoClip(std::weak_ptr<Timeline> timeline,
                                                      std::weak_ptr<Track> track, bool camera);

    VideoClip* QueryVideoClip() override { return this; }

    // The effects bound to every clip by name: "vnorm", "vadjust", "venhance"; else null.
    std::shared_ptr<VideoEffect> getBindEffect(const std::string& name) const {
        return context_->getBindEffect(name);
    }
    // The clip's own effects: those that see the picture as it is stored, or those that see it
    // placed on the canvas.
    std::shared_ptr<VideoEffectManager> getVideoEffectMgr(bool beforeNormalise = false) const {
        return context_->getEffectMgr(beforeNormalise);
    }
    int getZValue() const { return getBindEffect("vnorm")->getZValue(); }
    // Exchanges the media and all that was set for it with those of a sticker. Not for cameras.
    void swapMediaSource(VideoClipSticker& sticker);
    int captureFrame(bool normalised) { return context_->captureFrame(normalised); }

    // The aspect of the picture on the main track; outside 0.1..10 it is the canvas's own.
    void setOutAspect(float aspect);
    float getOutAspect() const { return outAspect_; }
    // The aspect of the media as it is displayed.
    virtual float getMediaAspect() const = 0;

    // Video render thread. Answers whether the clip is to be drawn at pts; if it isn't, it prepares
    // or releases its decoder and resources. A clip that isn't near releases them at any time.
    bool tickImage(VideoCommRenderEnv& env, int64_t pts, bool near = true);
    virtual MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) = 0;
    // A target for the clip's picture, with as many pixels as the canvas.
    std::shared_ptr<KGLRenderTarget> getTarget(Graphic* graphic, float aspect) {
        return targetStore_.getTarget(graphic, aspect);
    }
    virtual bool needRenderWhenPause(VideoCommRenderEnv& env, int64_t pts);
    void deleteGpuResource(Graphic* graphic);
    void stopVideoRender() { context_->releaseRenderEffects(); }

protected:
    using Clip::Clip;
    VideoClip(const VideoClip& other) : Clip(other), outAspect_(other.getOutAspect()) {}

    void createEffectMgr() override;
    void onSeek(const PlayPeriod& period, bool preview) override;
    void onStopDec() override { context_->stopAllDec(); }
    void onUpdateTrackClipRange(const AVTimeRange& inClipTime) override;

    std::shared_ptr<VideoClipRenderContext> context_;
    // What the source has to show now.
    const std::shared_ptr<SourceVideoRenderTarget> sourceTarget_ =
        std::make_shared<SourceVideoRenderTarget>();

private:
    void releaseImage(Graphic* graphic);

    std::atomic<float> outAspect_ = -1;
    FixAspectTargetStore targetStore_;
};

}  // namespace duzevuzuve
