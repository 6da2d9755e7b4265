#pragma once

#include "kestrom/effects/VideoBackGroundPainter.h"
#include "kestrom/effects/VideoTransformEffect.h"
#include "kestrom/graphics/VideoCutInfoCalculator.h"

namespace duzevuzuve {

// Cuts a piece out of a frame, perhaps turned in space.
class VideoFrameCutter {
public:
    // "cutrect" and "cutrot".
    static void AddProp(EffectDesc& desc);
    // Whether the property was one of them.
    bool onCheckProp(const std::string& name, const PropValue& value);

    bool cuts() const { return calculator_.isCutActive(); }
    // The frame itself where nothing is to be cut.
    KGLTexture* drawCutTarget(VideoCommRenderEnv& env, KGLTexture* frame);
    void deleteGpuResource() { target_ = nullptr; }

private:
    VideoCutInfoCalculator calculator_;
    std::shared_ptr<KGLRenderTarget> target_;  // only while there is something to cut
};

// "vnorm": brings a clip's picture from its own size and shape to its place on the canvas, over a
// background. Every clip has one.
class VideoNormalizeEffect : public VideoTransformEffect {
public:
    explicit VideoNormalizeEffect(std::weak_ptr<EffectHost> host);

    // The size in which a picture of that size is best handed over, so that it needs no scaling on
    // its way to the record's target, or less: 0 x 0 where its own size is as good.
    KGL::Extent2D getShownSize(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                               KGL::Extent2D picture);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool onCheckStrProp(const std::string& name, const PropStrValue& value) override;
    bool doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    std::vector<int64_t> getNewProgramTimes() const override { return {0}; }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    VideoCanvasAffineTransformer& place(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info,
                                        KGL::Extent2D picture);
    void drawBlended(Graphic* graphic, KGLTexture* picture, KGLVertexBuffer* quad,
                     const Eigen::Matrix4f& place, float alpha, KGLRenderTarget* target) const;
    void drawOver(Graphic* graphic, KGLTexture* picture, KGLVertexBuffer* quad,
                  const Eigen::Matrix4f& place, float alpha, bool smoothEdges,
                  KGLRenderTarget* target) const;

    VideoFrameCutter cutter_;
    VideoBackGroundPainter background_;
    VideoClipAffineTransformer mainTransformer_{true, false};
    StickerAffineTransformer overlayTransformer_{0.1f, true};
    int blendMode_ = 0;  // on overlay tracks
    bool alwaysBackground_ = false;
};

}  // namespace duzevuzuve
