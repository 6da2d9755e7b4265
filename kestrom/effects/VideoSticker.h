#pragma once

#include "kestrom/core/Snapshot.h"
#include "kestrom/effects/EffectFactory.h"
#include "kestrom/effects/StickerAnimation.h"
#include "kestrom/effects/VideoTransformEffect.h"

namespace duzevuzuve {

class StandardPainter;

// Draws one texture over the frame, placed by the transform's key frames and moved by an animation.
// The kinds of sticker say what the texture shows.
class VideoSticker : public VideoTransformEffect {
public:
    using VideoTransformEffect::VideoTransformEffect;

    // A sticker kind by type name, or else any video effect; null for an unknown name.
    static std::shared_ptr<VideoEffect> CreateVideoSticker(std::weak_ptr<EffectHost> host,
                                                           const std::string& type);

    // Any thread.
    void setAnimation(const StickerAnimationInfo& info) {
        animation_.set(info);
        markChanged();
    }
    StickerAnimationInfo getAnimation() const { return animation_.get(); }

    void* QueryInterface(std::string_view id) override;

protected:
    // The time since the sticker's start, and its length.
    using TimePoint = std::pair<int64_t, int64_t>;

    // A null texture draws nothing; a null mesh is the standard quad.
    void drawSticker(VideoCommRenderEnv& env, VideoCustomRenderInfo& info,
                     VideoCanvasAffineTransformer& transformer, const TimePoint& point,
                     KGLTexture* texture, KGLVertexBuffer* mesh = nullptr);

private:
    void updateUniforms(VideoCommRenderEnv& env, StandardPainter& painter,
                        VideoCanvasAffineTransformer& transformer, const TimePoint& point);

    Snapshot<StickerAnimationInfo> animation_;
};

// The kinds of sticker register here. Not all of them are VideoStickers.
using StickerFactory = EffectFactory<VideoEffect, VideoSticker>;

}  // namespace duzevuzuve
