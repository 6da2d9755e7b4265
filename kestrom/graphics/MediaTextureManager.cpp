#include "kestrom/graphics/MediaTextureManager.h"

namespace duzevuzuve {

void MediaTextureManager::updateTexture(SourceVideoRenderTarget& source, Graphic* graphic,
                                        const SourceVideoRawAttribute& attribute) {
    if (source.needIRR(true)) destroyGraphicResource();
    status_ = source.status;
    hasImage_ = source.image() != nullptr;
    if (!hasImage_) return;

    const std::shared_ptr<Oriel::UxAVFrameImage>& image = source.image()->image;
    rawPts_ = image->rawPts;
    KGL::Extent2D size{uint32_t(image->width), uint32_t(image->height)};
    if (isQuarterTurned(attribute.orientation)) std::swap(size.width, size.height);
    if (store_.refreshSize(graphic, size)) drawn_.reset();
    target_ = store_.getTarget(graphic, size);
    if (drawn_.lock() == image) return;

    const bool mirrored = attribute.mirrorX || attribute.mirrorY;
    if (!mirrored && graphic->getKGLGraphic()->isSoftware() &&
        converter_.convert(*image, attribute.orientation, *target_->colorTexture)) {
        target_->colorTexture->opaque = true;
    } else if (picture_.update(*image, target_->size != size)) {
        picture_.renderToTarget(graphic, target_, attribute.orientation, attribute.mirrorX,
                                attribute.mirrorY);
        target_->colorTexture->opaque = picture_.isOpaque();
    }
    drawn_ = image;
}

void MediaTextureManager::destroyGraphicResource() {
    picture_.destroy();
    store_.deleteGpuResource(nullptr);
    target_ = nullptr;
    drawn_.reset();
    rawPts_ = INT64_MIN;
    hasImage_ = false;
    status_ = MediaRenderStatus::kEmpty;
}

}  // namespace duzevuzuve
