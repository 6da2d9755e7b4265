#pragma once

#include <span>
#include <vector>

#include "kestrom/effects/VideoTransition.h"

namespace duzevuzuve {

// A transition that moves whole frames: they lie over each other and slide or grow.
class VideoMFXTransition : public VideoTransition {
public:
    // One of both frames. Zoom and shift run evenly to their second value; the shift is in halves
    // of the width.
    struct SceneNode {
        KGLTexture* VideoTransRenderInfo::*frame;
        float zoom[2] = {1, 1};
        float shift[2] = {0, 0};
    };
    struct Scene {
        const char* type;
        std::vector<SceneNode> nodes;  // the lowest first
    };
    // All that there are.
    static std::span<const Scene> getScenes();

    VideoMFXTransition(std::weak_ptr<EffectHost> host, const Scene& scene);

protected:
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoTransRenderInfo& info) override;

private:
    const Scene& scene_;
};

}  // namespace duzevuzuve
