/*
 * Runs the effects that getRenderContext yields on the picture in its own pixel size. The state
 * that rendering returns must go to getPreNormImage with the same record, as it decides whether
 * the target or the untouched input is read.
 */
#include "kestrom/effects/PreNormVideoEffectMgr.h"

namespace duzevuzuve {

MediaRenderState PreNormVideoEffectMgr::renderImageWithCallback(VideoCommRenderEnv& env,
                                                                const VideoCustomRenderInfo& info,
                                                                const EffectCallback& callback) {
    auto working = getRenderContext(env, info.pts, info.duration);
    auto* image = info.getImage(0);
    if (working.empty() || !image) return {MediaRenderStatus::kRendered, false};

    // Kept between frames of equal size, so a texture got from getPreNormImage holds its picture
    // only until the next drawing.
    if (!target_ || target_->size != image->size) {
        target_ = env.graphic->getKGLGraphic()->createRenderTarget(image->size);
    }
    VideoCustomRenderInfo local = info;
    local.setTarget(target_.get(), false);
    return renderImageWithEffects(env, local, working, false, callback);
}

KGLTexture* PreNormVideoEffectMgr::getPreNormImage(const VideoCustomRenderInfo& info,
                                                   const MediaRenderState& state) const {
    if (!state.rendered) return info.getImage(0);
    return target_ ? target_->colorTexture.get() : nullptr;
}

void PreNormVideoEffectMgr::deleteGpuResource(Graphic* graphic) {
    VideoEffectMgrWithBoundEffect::deleteGpuResource(graphic);
    target_ = nullptr;
}

}  // namespace duzevuzuve
