/*
 * Declares an effect that keeps what its properties ask for apart from what was last drawn.
 * Comparing the two lets it reuse the mask from frame to frame.
 */
#pragma once

#include "kestrom/effects/KeyFrameMapper.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/graphics/AffineTransformer.h"
#include "kestrom/graphics/MaskShapeAttribute.h"

namespace duzevuzuve {

// "maskshape": shows the frame below it only inside, or only outside, a key-framed shape.
class MaskShapeEffect : public VideoEffect {
public:
    explicit MaskShapeEffect(std::weak_ptr<EffectHost> host);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool doesEffectWork(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    // Collects the wanted values for one time, in the same form as drawn_, so that they can be
    // compared.
    MaskShapeAttribute attributeAt(VideoCommRenderEnv& env, int64_t t) const;
    // Needs mask_ and drawn_ to be set already; hands hearts and stars on to drawDistances().
    void drawMask(Graphic* graphic);
    void drawDistances(Graphic* graphic);

    MaskShape shape_ = MaskShape::none;
    bool reversal_ = false;
    // Each of these mappers is refilled as a whole when its property changes.
    KeyFrameMapper<Eigen::Vector2f> offset_;
    KeyFrameMapper<Eigen::Vector2f> scale_;
    KeyFrameMapper<float> angle_;
    KeyFrameMapper<float> cornerRadius_;
    KeyFrameMapper<float> feathering_;

    MaskShapeAttribute drawn_;  // what the mask shows
    // Null until a shape is first drawn, after a render without one and after deleteGpuResource().
    std::shared_ptr<KGLRenderTarget> mask_;
    // Loaded when first needed and kept until the shape changes or deleteGpuResource() is called.
    std::shared_ptr<KGLTexture> distances_;  // of a heart or a star
    StickerAffineTransformer transformer_;
};

}  // namespace duzevuzuve
