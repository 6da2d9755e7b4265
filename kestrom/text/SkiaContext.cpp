#include "kestrom/text/SkiaContext.h"

#include <GLES3/gl3.h>

#include "kestrom/core/FFmpeg.h"
#include "skia/core/SkColorSpace.h"
#include "skia/gpu/GrBackendSurface.h"
#include "skia/gpu/gl/GrGLInterface.h"

namespace duzevuzuve {

SkiaContext::SkiaContext(std::shared_ptr<KGLGraphic> graphic)
    : SkiaContext(graphic, !graphic->isSoftware()) {}

SkiaContext::SkiaContext(std::shared_ptr<KGLGraphic> graphic, bool onGpu)
    : graphic_(std::move(graphic)), onGpu_(onGpu) {
    context_ = GrDirectContext::MakeGL(GrGLMakeNativeInterface());
    if (!context_) av_log(nullptr, AV_LOG_ERROR, "Skia can't draw with this OpenGL\n");
    graphic_->takeContextBack();
}

SkiaContext::~SkiaContext() {
    if (!context_) return;
    context_->resetContext();
    // Surfaces that are still held lose their pictures, and nothing else.
    context_->releaseResourcesAndAbandonContext();
    graphic_->takeContextBack();
}

sk_sp<SkSurface> SkiaContext::createSurface(int width, int height) {
    const SkImageInfo info =
        SkImageInfo::Make(width, height, kRGBA_8888_SkColorType, kPremul_SkAlphaType);
    const auto onGpu = [&](int samples) {
        return SkSurface::MakeRenderTarget(context_.get(), SkBudgeted::kNo, info, samples,
                                           kTopLeft_GrSurfaceOrigin, nullptr);
    };
    sk_sp<SkSurface> surface = onGpu_ ? onGpu(4) : SkSurface::MakeRaster(info);
    if (!surface && onGpu_) surface = onGpu(0);
    if (!surface) {
        av_log(nullptr, AV_LOG_WARNING, "no surface of %d x %d pixels to draw text on\n", width,
               height);
    }
    return surface;
}

sk_sp<SkImage> SkiaContext::wrapTexture(uint32_t openglTextureId, int width, int height) {
    const GrGLTextureInfo info{GL_TEXTURE_2D, openglTextureId, GL_RGBA8};
    const GrBackendTexture texture(width, height, GrMipmapped::kNo, info);
    const sk_sp<SkImage> image =
        SkImage::MakeFromTexture(context_.get(), texture, kBottomLeft_GrSurfaceOrigin,
                                 kRGBA_8888_SkColorType, kPremul_SkAlphaType, nullptr);
    return onGpu_ || !image ? image : image->makeRasterImage();
}

sk_sp<SkImage> SkiaContext::makeTexture(SkSurface& surface) {
    return surface.makeImageSnapshot()->makeTextureImage(context_.get());
}

uint32_t SkiaContext::getTextureId(const SkImage* texture) {
    GrGLTextureInfo info;
    const GrBackendTexture stored = texture ? texture->getBackendTexture(true) : GrBackendTexture();
    return stored.isValid() && stored.getGLTextureInfo(&info) ? info.fID : 0;
}

}  // namespace duzevuzuve
