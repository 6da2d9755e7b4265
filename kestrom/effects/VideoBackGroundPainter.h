#pragma once

#include <string>
#include <vector>

#include "kestrom/effects/AutoVideoFrameGpuLoader.h"
#include "kestrom/effects/EffectDesc.h"
#include "kestrom/graphics/AffineTransformer.h"
#include "kestrom/graphics/DualBlur.h"

namespace duzevuzuve {

// Fills the canvas around a clip: with its own blurred picture, a colour, or another picture. A
// part of the effect that places the clip, which declares these properties and passes their changes
// on.
class VideoBackGroundPainter {
public:
    explicit VideoBackGroundPainter(std::weak_ptr<EffectHost> host);
    ~VideoBackGroundPainter();

    // "bgmode", "bgpic", "bgcolor" and "bgblurlevel".
    static void AddProp(EffectDesc& desc);
    // Whether the property was one of them.
    bool onCheckProp(const std::string& name, const PropValue& value);
    bool onCheckStrProp(const std::string& name, const PropStrValue& value);

    // The background of a clip with this picture, drawn with this quad and placement.
    void drawBG(VideoCommRenderEnv& env, KGLTexture* clip, KGLVertexBuffer* quad,
                const AffineInfo& placement, KGLRenderTarget* target);
    // The background without a clip.
    void drawBG(VideoCommRenderEnv& env, KGLRenderTarget* target);

    void activeBGSource(bool active);
    void deleteGpuResource(Graphic* graphic);

private:
    class ShrinkingPainter;
    enum Mode : int64_t { kBlurredClip, kColor, kPicture, kBlurredPicture };

    void updateBGSource();
    void cover(const KGLTexture& picture, const AffineInfo& placement,
               const KGLRenderTarget& target);
    void drawCovering(Graphic* graphic, KGLTexture* picture, KGLVertexBuffer* quad,
                      KGLRenderTarget* target);
    void paintCovering(StandardPainter& painter, KGLTexture* picture, KGLVertexBuffer* quad,
                       KGLRenderTarget* target);
    void drawBlur(Graphic* graphic, KGLTexture* picture, KGLVertexBuffer* quad,
                  KGLRenderTarget* target);

    const std::weak_ptr<EffectHost> host_;
    int64_t mode_ = kBlurredClip;
    Eigen::Vector4f color_{0, 0, 0, 1};
    int blurLevel_ = 0;
    std::string picturePath_;
    std::shared_ptr<AutoVideoFrameGpuLoader> loader_;  // while the mode shows a picture

    VideoClipAffineTransformer transformer_{false, true};
    std::unique_ptr<DualBlurEffect> blur_;
    std::unique_ptr<ShrinkingPainter> shrinking_;
    // A blurred picture needs only a small size, and the sharp one comes down to that by halves.
    std::vector<std::shared_ptr<KGLRenderTarget>> sharp_;
    std::shared_ptr<KGLRenderTarget> blurred_;
};

}  // namespace duzevuzuve
