#pragma once

#include "kestrom/effects/AVCommmonTransition.h"
#include "kestrom/effects/VideoRenderInfo.h"

namespace duzevuzuve {

// Blends the end of a clip into the start of the next one. Times are microseconds on the track.
// Everything but the creation happens on the video render thread.
class VideoTransition : public AVCommmonTransition {
public:
    using AVCommmonTransition::AVCommmonTransition;
    ~VideoTransition() override;

    // Null for an unknown type name.
    static std::shared_ptr<VideoTransition> CreateVideoTransition(std::weak_ptr<EffectHost> host,
                                                                  const std::string& type);

    // Prepares or releases resources; answers whether the transition runs at t.
    bool tickSource(VideoCommRenderEnv& env, int64_t t) { return doTickSource(env, t); }
    MediaRenderState render(VideoCommRenderEnv& env, VideoTransRenderInfo& info);
    bool needRenderWhenPause(VideoCommRenderEnv& env, int64_t t);

    // For transitions with media of their own.
    virtual void seek(const PlayPeriod& period, bool preview) {}
    virtual void stopDec() {}

    // Overriders drop their GPU objects, then call this one.
    virtual void deleteGpuResource(Graphic* graphic);

    void* QueryInterface(std::string_view id) override { return id == "vtrans" ? this : nullptr; }

protected:
    virtual bool doTickSource(VideoCommRenderEnv& env, int64_t t);
    virtual MediaRenderState doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) = 0;
    virtual bool somethingDirty() { return propsChanged(); }

private:
    bool gpuReleased_ = true;
};

}  // namespace duzevuzuve
