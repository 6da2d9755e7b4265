#include "kestrom/graphics/TargetStores.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {

std::shared_ptr<KGLRenderTarget> FixAspectTargetStore::getTarget(Graphic* graphic, float aspect) {
    if (std::abs(aspect - aspect_) > 0.001f || graphic->getCanvasSize() != canvasSize_) {
        aspect_ = aspect;
        canvasSize_ = graphic->getCanvasSize();
        target_ = nullptr;
    }
    if (aspect_ > 10 || aspect_ < 0.1f) return graphic->getCacheTarget();
    if (!target_) target_ = graphic->createFixAspectTarget(aspect);
    return target_;
}

std::shared_ptr<KGLRenderTarget> BackupTargetStore::getTarget(Graphic* graphic,
                                                              const KGLRenderTarget* like) {
    if (like->size == graphic->getCanvasSize()) {
        target_ = nullptr;
        return graphic->getCacheTarget();
    }
    if (!target_ || target_->size != like->size) {
        target_ = graphic->getKGLGraphic()->createRenderTarget(like->size);
    }
    return target_;
}

bool AutoScaleTargetStore::refreshSize(Graphic* graphic, KGL::Extent2D size) {
    if (size == size_ && graphic->getCanvasSize() == canvasSize_) return false;
    size_ = size;
    canvasSize_ = graphic->getCanvasSize();
    target_ = nullptr;
    return true;
}

KGLRenderTarget* AutoScaleTargetStore::getTarget(Graphic* graphic, KGL::Extent2D size) {
    refreshSize(graphic, size);
    if (!target_) {
        const int64_t limit = int64_t(canvasSize_.width) * canvasSize_.height * 6 / 5;
        // Sources reduce their pictures to the same limit and round the sides up. Rounded twice, a
        // small picture would no longer have the shape of the canvas.
        const bool reduced = (int64_t(size.width) - 4) * (int64_t(size.height) - 4) <= limit;
        KGL::Extent2D scaled = reduced ? size : limitPixels(size, limit);
        // A picture of the canvas's shape needs no second scaling on its way there.
        const bool sameShape =
            int64_t(size.width) * canvasSize_.height == int64_t(size.height) * canvasSize_.width;
        if (scaled != size && sameShape) scaled = canvasSize_;
        // A long panorama may have few pixels and yet be wider than the driver draws.
        KGLGraphic* gpu = graphic->getKGLGraphic();
        const auto& limits = gpu->getRenderSystem()->GetRenderingCaps().limits.maxViewportSize;
        const uint32_t longest = std::min(limits[0], limits[1]);
        if (std::max(scaled.width, scaled.height) > longest)
            scaled = limitMaxSize(scaled, int(longest));
        target_ = gpu->createRenderTarget(scaled);
    }
    return target_.get();
}

}  // namespace duzevuzuve
