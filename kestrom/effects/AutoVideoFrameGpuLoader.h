#pragma once

#include <algorithm>
#include <string>

#include "kestrom/effects/VideoRenderInfo.h"
#include "kestrom/graphics/MediaTextureManager.h"
#include "kestrom/source/Source.h"

namespace duzevuzuve {

// Plays a picture or video file into a texture for an effect that brings media of its own. The
// decoder runs only while the time is near the material's range. Times are the material's own.
//
// Everything runs on the video render thread.
class AutoVideoFrameGpuLoader {
public:
    // Null when the file can't be played.
    static std::shared_ptr<AutoVideoFrameGpuLoader> createTextureLoader(
        const std::weak_ptr<EffectHost>& host, const std::string& path, SourceType type);

    explicit AutoVideoFrameGpuLoader(std::shared_ptr<Source> source);
    virtual ~AutoVideoFrameGpuLoader() = default;

    const std::string& getPath() const { return source_->getRawAttribute().path; }
    // False also for its own file while that can't be read: the file may be there by now.
    bool plays(const std::string& path) const;
    // Says why there is no picture, where the file is the reason.
    void reportError(VideoCommRenderEnv& env) const;
    const std::shared_ptr<Source>& getSource() const { return source_; }  // for any thread
    void setTimeRange(const AVTimeRange& range);

    // Lets the decoder follow the time; updateFrame() does the same and brings the picture.
    void tickSource(VideoCommRenderEnv& env, int64_t t);
    MediaRenderState updateFrame(VideoCommRenderEnv& env, int64_t t);
    // Waits for the decoder, trying again every millisecond.
    MediaRenderState updateFrameBlock(VideoCommRenderEnv& env, int64_t t, int tries);
    // Still pictures only. They are loaded once.
    bool updateImageFrame(VideoCommRenderEnv& env);

    // Null until there is a picture.
    KGLTexture* getTexture() const;

    void activeRender(bool active);
    // Stops decoding; the next frame begins a new play period.
    void setInvalid();
    void deleteGpuResource(Graphic* graphic);

protected:
    // Called with each frame; may draw a picture of its own into processed_.
    virtual void processFrame(VideoCommRenderEnv& env, KGLTexture* frame) {}

    const std::shared_ptr<Source> source_;
    std::shared_ptr<KGLRenderTarget> processed_;

private:
    void checkPeriod(const PlayPeriod& period, int64_t t);
    PlayPoint pointAt(int64_t t) const {
        return {period_, 0, std::max<int64_t>(t - period_.start, 0)};
    }
    MediaRenderState renderLoadFrame(VideoCommRenderEnv& env, const PlayPoint& point);

    const bool isImage_;
    const std::shared_ptr<SourceVideoRender> render_;  // null for files without pictures
    SourceVideoRenderTarget target_;
    MediaTextureManager textures_;

    PlayPeriod adopted_;  // the timeline's play period that period_ answers to
    PlayPeriod period_;
    int64_t lastTime_ = 0;
    bool released_ = true;
    AVLossyTimeRange range_;
};

}  // namespace duzevuzuve
