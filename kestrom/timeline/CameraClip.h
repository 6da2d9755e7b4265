#pragma once

#include "kestrom/timeline/VideoClip.h"

namespace duzevuzuve {

// A clip without media: it shows live pictures of a size that is set from outside.
class CameraClip : public VideoClip {
public:
    CameraClip(std::weak_ptr<Timeline> timeline, std::weak_ptr<Track> track)
        : VideoClip(std::move(timeline), std::move(track), kClipTypeCamera) {}

    void setCameraSize(int width, int height);

    float getMediaAspect() const override { return 1; }
    MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;
    bool needRenderWhenPause(VideoCommRenderEnv&, int64_t) override { return true; }

protected:
    std::shared_ptr<Clip> dupClip() const override { return nullptr; }
};

}  // namespace duzevuzuve
