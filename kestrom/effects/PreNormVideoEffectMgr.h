#pragma once

#include "kestrom/effects/VideoEffectMgrWithBoundEffect.h"

namespace duzevuzuve {

// Draws its effects in the size of the picture itself, into a target of its own, before the picture
// is placed on the canvas.
class PreNormVideoEffectMgr : public VideoEffectMgrWithBoundEffect {
public:
    using VideoEffectMgrWithBoundEffect::VideoEffectMgrWithBoundEffect;

    // Not rendered means that no effect had anything to do.
    MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override {
        return renderImageWithCallback(env, info, nullptr);
    }
    MediaRenderState renderImageWithCallback(VideoCommRenderEnv& env,
                                             const VideoCustomRenderInfo& info,
                                             const EffectCallback& callback);

    // The picture to go on with: the drawn one, or the record's own if nothing was drawn.
    KGLTexture* getPreNormImage(const VideoCustomRenderInfo& info,
                                const MediaRenderState& state) const;

    void deleteGpuResource(Graphic* graphic) override;

private:
    std::shared_ptr<KGLRenderTarget> target_;
};

}  // namespace duzevuzuve
