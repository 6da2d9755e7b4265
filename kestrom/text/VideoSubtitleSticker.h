#pragma once

#include "kestrom/effects/VideoSticker.h"
#include "kestrom/text/TextAttributeConfiger.h"

namespace duzevuzuve {

// "subtitle": a caption, drawn as sharp as its size on the frame allows.
class VideoSubtitleSticker : public VideoSticker {
public:
    explicit VideoSubtitleSticker(std::weak_ptr<EffectHost> host);

    // Width and height in canvas heights, without the caption's own scale: as last drawn, or of the
    // text as it is now before wrapping. Any thread.
    Eigen::Vector2f getCurrCacheNormSize() const { return normSize_.get(); }
    Eigen::Vector2f getTextNormSize() const;

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool onCheckStrProp(const std::string& name, const PropStrValue& value) override;
    bool somethingDirty() override { return configer_.getPainter().isDirty(); }
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

    SubtitleAffineTransformer transformer_;

private:
    TextAttributeConfiger configer_;
    std::vector<MeshTextureMap> strips_;
    Snapshot<Eigen::Vector2f> normSize_{{0.1f, 0.1f}};
};

}  // namespace duzevuzuve
