/*
 * Keeps one target that shows a source's current picture upright and with square pixels.
 * updateTexture works out the target's size, gets the target from the store and redraws it if the
 * picture or the size has changed. Drawing goes either through the CPU converter, for a software
 * graphic and unmirrored pictures that it can convert, or through MediaTexture.
 */
#include "kestrom/graphics/MediaTextureManager.h"

#include <algorithm>
#include <cmath>

#include "kestrom/graphics/CpuPictureConverter.h"

namespace duzevuzuve {
namespace {

// The picture's size with square pixels: one side grows where the file means another shape.
KGL::Extent2D squareSize(const Oriel::UxImage& image, KGL::Extent2D shown) {
    constexpr double kRounding = 0.02;  // of a picture that was scaled down
    const double width = image.width, height = image.height;
    if (shown.width == 0 || shown.height == 0) return {uint32_t(width), uint32_t(height)};
    // Above 1 the width grows, below 1 the height, so no stored detail is lost: 720x576 shown as
    // 1024x576 gives about 1.42 and becomes 1024x576.
    const double stretch = shown.width * height / (shown.height * width);
    if (std::abs(stretch - 1) < kRounding) return {uint32_t(width), uint32_t(height)};
    return {uint32_t(std::lround(width * std::max(stretch, 1.0))),
            uint32_t(std::lround(height * std::max(1 / stretch, 1.0)))};
}

}  // namespace

void MediaTextureManager::updateTexture(SourceVideoRenderTarget& source, Graphic* graphic,
                                        const SourceVideoRawAttribute& known, KGL::Extent2D shown) {
    const SourceVideoRawAttribute attribute = source.stored.value_or(known);
    // Has to run before the state is read from the source, because it resets status_ and
    // hasImage_.
    if (source.needIRR(true)) destroyGraphicResource();
    status_ = source.status;
    hasImage_ = source.image() != nullptr;
    if (!hasImage_) return;

    const std::shared_ptr<Oriel::UxAVFrameImage>& image = source.image()->image;
    rawPts_ = image->rawPts;
    KGL::Extent2D stored{uint32_t(image->width), uint32_t(image->height)};
    KGL::Extent2D size = squareSize(*image, attribute.size);
    if (isQuarterTurned(attribute.orientation)) {
        // Both sizes have to turn together, as their comparison below decides on smoothing.
        std::swap(stored.width, stored.height);
        std::swap(size.width, size.height);
    }
    const bool mirrored = attribute.mirrorX || attribute.mirrorY;
    const bool onCpu = !mirrored && graphic->getKGLGraphic()->isSoftware() &&
                       CpuPictureConverter::canConvert(*image);
    if (onCpu && shown.width > 0) size = shown;
    // The target may no longer hold the picture after a change of size, so forgetting drawn_
    // forces a new draw.
    if (store_.refreshSize(graphic, size)) drawn_.reset();
    target_ = store_.getTarget(graphic, size);
    KGLTexture& texture = *target_->colorTexture;
    // The weak pointer doesn't keep old pictures alive. Once expired it locks to null, which can't
    // equal the current image.
    if (drawn_.lock() == image) {
        // From the second time on, a copy is cheaper than to scale it anew.
        if (!texture.getPicture()) texture.needPixels();
        return;
    }

    if (onCpu) {
        const bool pixelByPixel = attribute.orientation == kOrientation0 &&
                                  uint32_t(image->width) == texture.size.width &&
                                  uint32_t(image->height) == texture.size.height;
        // Captures the shared pointer, so the picture lives as long as this function object, even
        // if the source has moved on.
        const auto upload = [converter = graphic->getCpuPictureConverter(), image,
                             orientation = attribute.orientation](KGLTexture& to) {
            converter->convert(*image, orientation, to);
        };
        // The picture itself is passed along just when it matches the texture pixel by pixel,
        // neither turned nor scaled.
        texture.showPicture(pixelByPixel ? image : nullptr, upload);
        texture.opaque = true;
    } else if (picture_.update(*image, target_->size != stored)) {
        picture_.renderToTarget(graphic, target_, attribute.orientation, attribute.mirrorX,
                                attribute.mirrorY);
        texture.opaque = picture_.isOpaque();
    }
    drawn_ = image;
}

void MediaTextureManager::destroyGraphicResource() {
    picture_.destroy();
    store_.deleteGpuResource(nullptr);
    // Points into the store, so it must not outlive the store's resources.
    target_ = nullptr;
    drawn_.reset();
    rawPts_ = INT64_MIN;
    hasImage_ = false;
    status_ = MediaRenderStatus::kEmpty;
}

}  // namespace duzevuzuve
