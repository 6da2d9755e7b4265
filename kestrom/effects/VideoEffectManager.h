#pragma once

#include <functional>

#include "kestrom/effects/VideoEffectManagerBase.h"
#include "kestrom/graphics/TargetStores.h"

namespace duzevuzuve {

// The effects that draw in one frame, in order. Valid on the render thread until the frame ends.
using VEMRenderContext = std::vector<VideoEffect*>;

// Draws its effects one after the other over a picture.
class VideoEffectManager : public VideoEffectManagerBase {
public:
    using VideoEffectManagerBase::VideoEffectManagerBase;

    using EffectCallback =
        std::function<void(VideoEffect&, VideoCustomRenderInfo&, const MediaRenderState&)>;

    MediaRenderState renderImage(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

    // The same in two steps, for callers that change the list in between.
    VEMRenderContext getRenderContext(VideoCommRenderEnv& env, int64_t t, int64_t duration);
    MediaRenderState renderImageWithContext(VideoCommRenderEnv& env, VideoCustomRenderInfo& info,
                                            const VEMRenderContext& working) {
        return renderImageWithEffects(env, info, working, true);
    }

    // Draws the chain from the record's image into its target. Without any effect, or when none
    // draws, passThrough copies the picture unchanged. The callback hears of every effect drawn.
    MediaRenderState renderImageWithEffects(VideoCommRenderEnv& env, VideoCustomRenderInfo& info,
                                            const VEMRenderContext& working, bool passThrough,
                                            const EffectCallback& callback = nullptr);

    void deleteGpuResource(Graphic* graphic) override;

protected:
    std::shared_ptr<AVCommonEffect> createEffect(const std::string& type) override;
    virtual void getWorkingEffects(VideoCommRenderEnv& env, int64_t t, int64_t duration,
                                   VEMRenderContext& out);
    // Adds the effect if it draws at t.
    static void addIfWorking(VideoCommRenderEnv& env, int64_t t, int64_t duration,
                             VideoEffect& effect, VEMRenderContext& out);

private:
    MediaRenderState renderChain(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                 const VEMRenderContext& working, const EffectCallback& callback);
    std::shared_ptr<KGLRenderTarget> getMidTarget(VideoCommRenderEnv& env,
                                                  const VideoCustomRenderInfo& info,
                                                  const VEMRenderContext& working);

    BackupTargetStore backupStore_;  // takes turns with the caller's target
    BackupTargetStore midStore_;     // stands in for a target whose content must stay
};

}  // namespace duzevuzuve
