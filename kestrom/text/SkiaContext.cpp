#include "kestrom/text/SkiaContext.h"

#include "kestrom/core/FFmpeg.h"
#include "skia/gpu/GrBackendSurface.h"
#include "skia/gpu/gl/GrGLInterface.h"

namespace duzevuzuve {

SkiaContext::SkiaContext(std::shared_ptr<KGLGraphic> graphic) : graphic_(std::move(graphic)) {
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
    for (int samples : {4, 0}) {
        auto surface = SkSurface::MakeRenderTarget(context_.get(), SkBudgeted::kNo, info, samples,
                                                   kTopLeft_GrSurfaceOrigin, nullptr);
        if (surface) return surface;
    }
    av_log(nullptr, AV_LOG_WARNING, "no surface of %d x %d pixels to draw text on\n", width,
           height);
    return nullptr;
}

uint32_t SkiaContext::getSurfaceTextureId(SkSurface* surface) {
    if (!surface) return 0;
    GrGLTextureInfo info;
    const GrBackendTexture texture =
        surface->getBackendTexture(SkSurface::kFlushRead_BackendHandleAccess);
    return texture.isValid() && texture.getGLTextureInfo(&info) ? info.fID : 0;
}

}  // namespace duzevuzuve
