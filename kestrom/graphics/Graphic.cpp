/*
 * Owns the GPU context of one output and hands out what is built on it. attachSurface() makes the
 * context and has to come first; targets, painters and converters then appear when they are first
 * asked for and are kept for reuse. A new canvas size drops only the targets,
 * destroyGraphicResource() everything, after which a surface can be attached again.
 */
#include "kestrom/graphics/Graphic.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/EventReporter.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/CpuPictureConverter.h"
#include "kestrom/graphics/DualBlur.h"
#include "kestrom/graphics/MaskShapeFromSDFPainter.h"
#include "kestrom/graphics/MaskShapePainter.h"
#include "kestrom/graphics/MaskingBlendPainter.h"
#include "kestrom/graphics/MeshShapePainter.h"
#include "kestrom/graphics/PIPBlendModePainter.h"
#include "kestrom/graphics/ReLayoutAlphaPainter.h"
#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/graphics/Yuv420PMediaConverter.h"
#include "kestrom/graphics/YuvMediaPainter.h"
#include "kestrom/kgl/Log.h"

namespace duzevuzuve {

// Defined here because the members point to classes that the header only declares.
Graphic::Graphic() = default;

Graphic::~Graphic() {
    destroyGraphicResource();
    av_log(nullptr, AV_LOG_INFO, "%s\n", "~Graphic");
}

bool Graphic::attachSurface(const std::shared_ptr<KGL::Surface>& surface) {
    if (!graphic_) graphic_ = std::make_shared<KGLGraphic>();
    return graphic_->attachSurface(surface);
}

void Graphic::setSurfaceSize(KGL::Extent2D size) {
    if (graphic_) graphic_->updateSurfaceSize(size);
}

KGL::Extent2D Graphic::getSurfaceSize() const {
    return graphic_ ? graphic_->getSurfaceSize() : KGL::Extent2D{};
}

void Graphic::present() {
    graphic_->present();
}

// What was built on the context goes before the context itself. The canvas size stays, so targets
// can be made again after the next attachSurface(). A second call finds nothing left to do.
void Graphic::destroyGraphicResource() {
    pictureConverter_ = nullptr;
    yuvConverter_ = nullptr;
    painters_.clear();
    panelMeshes_.destroyGpuResource();
    cacheTargets_.clear();
    targets_ = {};
    currentTarget_ = 0;
    extensions_.clear();
    if (graphic_) graphic_->detachSurface();
    graphic_ = nullptr;
}

bool Graphic::setCanvasSize(KGL::Extent2D size) {
    if (size == canvasSize_) return false;
    canvasSize_ = size;
    canvasAspect_ = getSizeRatio(size, 0);
    // Targets still lent out live on at the old size until their holders let go.
    cacheTargets_.clear();
    targets_ = {};
    return true;
}

KGLRenderTarget* Graphic::getCurrentTarget() {
    auto& target = targets_[currentTarget_];
    if (!target) target = graphic_->createRenderTarget(canvasSize_);
    return target.get();
}

std::shared_ptr<KGLRenderTarget> Graphic::getCacheTarget() {
    // By reference, since a copy would raise the count and no target would ever look free. A count
    // of 1 means that only this list holds it. It still shows what was last drawn into it.
    for (const auto& target : cacheTargets_) {
        if (target.use_count() == 1) return target;
    }
    cacheTargets_.push_back(graphic_->createRenderTarget(canvasSize_));
    const int count = int(cacheTargets_.size());
    av_log(nullptr, AV_LOG_INFO, "targetCaches.size = %d\n", count);
    if (count > 6) reportGlobalEvent("gpucachetarget", std::to_string(count));
    return cacheTargets_.back();
}

std::shared_ptr<KGLRenderTarget> Graphic::createFixAspectTarget(float aspect) {
    // From width * height = area and width = aspect * height. A canvas of 1920 x 1080 with aspect
    // 1 gives the root of 2073600, so 1440 x 1440. The aspect must be above zero.
    const float height = std::sqrt(float(canvasSize_.width) * canvasSize_.height / aspect);
    auto evenSide = [](double side) {
        // Cuts off the fraction, then makes odd sides even: 1365.3 becomes 1366. No side is below
        // 4.
        const auto whole = uint32_t(side);
        return std::max(whole + whole % 2, 4u);
    };
    return graphic_->createRenderTarget({evenSide(double(aspect) * height), evenSide(height)});
}

void Graphic::drawUnchanged(KGLTexture* picture, KGLRenderTarget* target,
                            const KGL::Viewport* viewport) {
    const KGL::Extent2D size = target ? target->size : getSurfaceSize();
    const KGL::Viewport place =
        viewport ? *viewport : KGL::Viewport{0, 0, float(size.width), float(size.height)};
    // A copy can neither scale nor shift by part of a pixel: at x = 10.5 the picture has to be
    // drawn.
    const bool fits = place.width == picture->size.width && place.height == picture->size.height &&
                      place.x == std::floor(place.x) && place.y == std::floor(place.y);
    // A copy can't multiply colours by alpha. For opaque pictures that would change nothing
    // anyway.
    const bool asItIs = picture->premultiplied || picture->opaque;
    if (fits && asItIs && picture->format == KGL::Format::RGBA8UNorm) {
        graphic_->copyTexture(*picture, target, int(place.x), int(place.y));
        return;
    }
    StandardPainter* painter = getStandardPainter();
    // The painter is shared, so it may still hold the settings of its last user.
    painter->resetUniforms();
    painter->texPremultied = picture->premultiplied;
    painter->draw(getStandardVertexBuffer(), picture, target, &place, 0);
}

template <class Painter, class... Arguments>
Painter* Graphic::painter(int key, Arguments... arguments) {
    // The arguments count only when the painter is made, so whatever tells two painters of a type
    // apart must be in the key. With the type in the key too, the cast below is right.
    auto& painter = painters_[{typeid(Painter), key}];
    if (!painter) painter = std::make_unique<Painter>(arguments...);
    return static_cast<Painter*>(painter.get());
}

StandardPainter* Graphic::getStandardPainter() {
    return painter<StandardPainter>(0);
}

NV12MediaPainter* Graphic::getNv12Painter(AVColorTransferCharacteristic transfer) {
    return painter<NV12MediaPainter>(transfer, transfer);
}

YUV420PMediaPainter* Graphic::getYuv420Painter(AVColorTransferCharacteristic transfer, bool alpha) {
    // Doubling leaves room for the alpha bit: transfer 1 gives key 2 without alpha and 3 with it.
    return painter<YUV420PMediaPainter>(2 * transfer + alpha, transfer, alpha);
}

ReLayoutAlphaPainter* Graphic::getReLayoutAlphaPainter() {
    return painter<ReLayoutAlphaPainter>(0);
}

DualBlurPainter* Graphic::getDualBlurPainter() {
    return painter<DualBlurPainter>(0);
}

PIPBlendModePainter* Graphic::getPIPBlendModePainter() {
    // The argument needs no key of its own: it depends on the context, and the painters are
    // dropped with that.
    return painter<PIPBlendModePainter>(0, graphic_->hasFramebufferFetch());
}

MeshShapePainter* Graphic::getMeshShape2DPainter() {
    return painter<MeshShapePainter>(0, true, false);
}

MaskingBlendPainter* Graphic::getMaskingBlendPainter() {
    return painter<MaskingBlendPainter>(0);
}

MaskShapePainter* Graphic::getMaskShapePainter() {
    return painter<MaskShapePainter>(0);
}

MaskShapeFromSDFPainter* Graphic::getMaskShapeFromSDFPainter() {
    return painter<MaskShapeFromSDFPainter>(0);
}

CpuPictureConverter* Graphic::getCpuPictureConverter() {
    if (!pictureConverter_) pictureConverter_ = std::make_unique<CpuPictureConverter>();
    return pictureConverter_.get();
}

Yuv420PMediaConverter* Graphic::getyuv420Converter(uint32_t width, uint32_t height) {
    const KGL::Extent2D size{width, height};
    // Only one converter is kept. Asking for another size destroys it, so pointers from earlier
    // calls are then invalid, and switching between sizes rebuilds it each time.
    if (!yuvConverter_ || yuvConverter_->getOutSize() != size) {
        yuvConverter_ =
            std::make_unique<Yuv420PMediaConverter>(*this, size, !graphic_->isSoftware());
    }
    return yuvConverter_.get();
}

}  // namespace duzevuzuve
