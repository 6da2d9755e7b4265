#pragma once

#include "kestrom/effects/VideoBackGroundPainter.h"
#include "kestrom/effects/VideoEffect.h"
#include "kestrom/graphics/MeshShapePainter.h"
#include "kestrom/graphics/ShapeMesh.h"
#include "kestrom/templates/CollageData.h"

namespace VAV {
class HighlightPainter;
class SlotPainter;
}  // namespace VAV

namespace duzevuzuve {

// Places a picture in a slot: as a whole at first, then as the user moves it.
class SlotTransformer : public VideoCanvasAffineTransformer {
public:
    void setSlot(const VAV::CollageArea& slot) { slot_ = slot; }

protected:
    void applyStdScaleTranslateTransform(AffineTransform& transform) override;
    void endTransform() override;

private:
    VAV::CollageArea slot_;
};

// "clzcollage": shows the clips of a collage track in the slots of a template, over a background.
// The first picture of the render record goes into the first slot, and so on.
class VideoCollage : public VideoEffect {
public:
    explicit VideoCollage(std::weak_ptr<EffectHost> host);
    ~VideoCollage() override;
    // Null for any name but that.
    static std::shared_ptr<VideoCollage> create(std::weak_ptr<EffectHost> host,
                                                const std::string& name);

    // Any thread. A template file: of layers, or of boxes. All pictures return to their first
    // places. A file that can't be used leaves nothing but the background.
    void setCollageData(const std::string& path, bool layers);

    int getSlotCount() const;
    float getCollageAspect() const;  // width / height; 1 without a template
    // Empty for a slot that isn't there.
    VAV::CollageArea getSlotArea(int slot) const;
    // The slot at a point in NCS; -1 when none is there.
    int pickSlot(const Eigen::Vector2f& point) const;

    // How the user has moved a picture within its slot, as effects are moved on the canvas.
    void setTranslate(int slot, const Eigen::Vector3f& translate);
    void setScale(int slot, const Eigen::Vector2f& scale);
    void setRotate(int slot, const Eigen::Vector4f& rotate, bool isQuaternion);

    // Render thread: the size in which the slot shows a picture of that width / height.
    KGL::Extent2D getShownSize(int slot, float aspect, KGL::Extent2D canvas);

    void deleteGpuResource(Graphic* graphic) override;
    void* QueryInterface(std::string_view id) override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;
    bool onCheckStrProp(const std::string& name, const PropStrValue& value) override;
    bool somethingDirty() override { return slotsChanged_; }
    bool doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) override;
    MediaRenderState doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) override;

private:
    using Data = std::shared_ptr<const VAV::CollageData>;

    template <class F>
    void changePlace(int slot, F f);
    void takeChanges();
    const Eigen::Matrix4f& placePicture(int slot, float aspect, KGL::Extent2D canvas);
    void updateMeshes(float canvasAspect);
    void drawLayers(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info);
    void drawSlot(const VideoCustomRenderInfo& info, int slot, KGLTexture* mask);
    void drawHighlight(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info);
    KGLTexture* getLayerPicture(Graphic* graphic, size_t layer);

    Data data_;                       // this and the next under the effect's lock
    std::vector<AffineInfo> places_;  // by slot
    std::atomic<bool> slotsChanged_ = false;

    // The render thread's.
    VideoBackGroundPainter background_;
    int highlightedSlot_ = -1;
    Eigen::Vector4f highlightColor_{1, 0, 0, 1};
    float highlightWidth_ = 0.02f;
    float roundRadius_ = 0;
    float borderWidth_ = 0;

    Data drawnData_;
    std::vector<SlotTransformer> transformers_;
    std::vector<RoundBox3DMesh> meshes_;  // what is seen of each slot, around its centre
    float shortestSide_ = 1;              // of all slots, in half heights of the canvas
    std::vector<std::shared_ptr<KGLTexture>> layerPictures_;
    std::unique_ptr<VAV::SlotPainter> painter_;
    std::unique_ptr<MeshShapePainter> shapePainter_;
    std::unique_ptr<VAV::HighlightPainter> highlightPainter_;
};

}  // namespace duzevuzuve
