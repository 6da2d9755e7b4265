#pragma once

#include <array>
#include <map>
#include <memory>
#include <typeindex>
#include <vector>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/VideoOrientation.h"
#include "kestrom/graphics/KGLBasicDrawer.h"
#include "kestrom/graphics/KGLGraphic.h"
#include "kestrom/graphics/MeshManager.h"

namespace duzevuzuve {

class CpuPictureConverter;
class DualBlurPainter;
class MaskShapeFromSDFPainter;
class MaskShapePainter;
class MaskingBlendPainter;
class MeshShapePainter;
class NV12MediaPainter;
class PIPBlendModePainter;
class ReLayoutAlphaPainter;
class StandardPainter;
class YUV420PMediaPainter;
class Yuv420PMediaConverter;

// Everything that one output device, preview or export, keeps on the GPU: its context, the targets
// that frames are drawn into, and the painters and quads that all effects share. Lives on the
// device's render thread.
class Graphic {
public:
    Graphic();
    ~Graphic();
    Graphic(const Graphic&) = delete;
    Graphic& operator=(const Graphic&) = delete;

    bool attachSurface(const std::shared_ptr<KGL::Surface>& surface);
    void setSurfaceSize(KGL::Extent2D size);
    KGL::Extent2D getSurfaceSize() const;
    void present();
    // Drops every GPU object made here, then the context.
    void destroyGraphicResource();

    // Answers whether the size changed; the canvas targets are then new.
    bool setCanvasSize(KGL::Extent2D size);
    KGL::Extent2D getCanvasSize() const { return canvasSize_; }
    float getCanvasAspect() const { return canvasAspect_; }  // width / height

    // The frame being drawn, and the one before it (null until there was one).
    KGLRenderTarget* getCurrentTarget();
    KGLRenderTarget* getPrevTarget() const { return targets_[1 - currentTarget_].get(); }
    void switchTarget() { currentTarget_ = 1 - currentTarget_; }

    // Scratch of the canvas's size; free again as soon as the caller lets go of it.
    std::shared_ptr<KGLRenderTarget> getCacheTarget();
    // A new target with about as many pixels as the canvas.
    std::shared_ptr<KGLRenderTarget> createFixAspectTarget(float aspect);

    // Fills the target (null: the surface), or the viewport on it, with a picture whose colours
    // stay as they are: a plain copy where it fits, else scaled.
    void drawUnchanged(KGLTexture* picture, KGLRenderTarget* target,
                       const KGL::Viewport* viewport = nullptr);

    // The shared painters, each made on first use.
    StandardPainter* getStandardPainter();
    NV12MediaPainter* getNv12Painter(AVColorTransferCharacteristic transfer);
    YUV420PMediaPainter* getYuv420Painter(AVColorTransferCharacteristic transfer, bool alpha);
    ReLayoutAlphaPainter* getReLayoutAlphaPainter();
    DualBlurPainter* getDualBlurPainter();
    PIPBlendModePainter* getPIPBlendModePainter();
    MeshShapePainter* getMeshShape2DPainter();
    MaskingBlendPainter* getMaskingBlendPainter();
    MaskShapePainter* getMaskShapePainter();
    MaskShapeFromSDFPainter* getMaskShapeFromSDFPainter();

    // The quad that fills a target.
    KGLVertexBuffer* getStandardVertexBuffer(const TextureLayout& layout = {}) {
        return panelMeshes_.getVertexBuffer(layout);
    }

    // Fills textures without drawing, where the driver draws with the CPU.
    CpuPictureConverter* getCpuPictureConverter();

    // Brings frames back from the GPU at that size.
    Yuv420PMediaConverter* getyuv420Converter(uint32_t width, uint32_t height);

    KGLGraphic* getKGLGraphic() const { return graphic_.get(); }

    // What another room keeps for each graphic, such as a template engine's materials: made from
    // the context on first use, dropped with it.
    template <class Extension>
    Extension* getExtension() {
        auto& extension = extensions_[typeid(Extension)];
        if (!extension) extension = std::make_shared<Extension>(graphic_);
        return static_cast<Extension*>(extension.get());
    }

private:
    template <class Painter, class... Arguments>
    Painter* painter(int key, Arguments... arguments);

    std::shared_ptr<KGLGraphic> graphic_;
    std::map<std::type_index, std::shared_ptr<void>> extensions_;
    std::unique_ptr<CpuPictureConverter> pictureConverter_;
    std::unique_ptr<Yuv420PMediaConverter> yuvConverter_;
    std::map<std::pair<std::type_index, int>, std::unique_ptr<KGLBasicDrawer>> painters_;
    PanelMeshManager panelMeshes_;

    KGL::Extent2D canvasSize_{1080, 1080};
    float canvasAspect_ = 1;
    std::vector<std::shared_ptr<KGLRenderTarget>> cacheTargets_;
    std::array<std::shared_ptr<KGLRenderTarget>, 2> targets_;
    int currentTarget_ = 0;
};

}  // namespace duzevuzuve
