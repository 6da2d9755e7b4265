/*
 * Opens a material as a source, sets its trim and decoder once in the constructor, and then passes
 * its frames through processFrame(). That draws a frame into processed_ with straight alpha,
 * joining the two halves of a double picture, unless the frame is plain and opaque.
 */
#include "kestrom/effects/MaterialTextureProvider.h"

#include <algorithm>

#include "kestrom/effects/EffectHost.h"
#include "kestrom/source/SourceManager.h"

namespace duzevuzuve {

// Also returns null when the host is already gone.
std::shared_ptr<MaterialTextureProvider> MaterialTextureProvider::createMaterialTextureLoader(
    const std::weak_ptr<EffectHost>& host, const std::string& path, SourceType type,
    const MaterialConfig& config) {
    const auto owner = host.lock();
    if (!owner) return nullptr;
    // Half of a scaled-down double picture would be too small.
    const bool ownSize = config.layout != MediaTexLayoutMode::plain || config.keepResolution;
    auto source = owner->getSourceManager()->createSource(path, type, config.loop, ownSize);
    return source ? std::make_shared<MaterialTextureProvider>(std::move(source), config) : nullptr;
}

MaterialTextureProvider::MaterialTextureProvider(std::shared_ptr<Source> source,
                                                 const MaterialConfig& config)
    : AutoVideoFrameGpuLoader(std::move(source)), config_(config) {
    const auto& render = source_->getVideoRender();
    // A source without a video render keeps its own settings: neither the trim nor the decoder
    // options are applied to it.
    if (!render) return;
    // The settings are read, changed and written back, so that those besides the trim survive.
    SourceSettingAttribute settings = source_->getSettingAttr();
    settings.setTrimPoint(config.trim.getStartUs(), config.trim.getEndUs());
    source_->setSourceSettingAttribute(settings);
    // The default of 0 threads becomes 3, and 12 would become 8.
    render->switchDecoder(config.softDecode, std::clamp(config.decoderThreads, 3, 8));
    av_log(nullptr, AV_LOG_INFO, "Material %s softDec=%d,decThreads=%d\n", getPath().c_str(),
           config.softDecode, config.decoderThreads);
}

void MaterialTextureProvider::processFrame(VideoCommRenderEnv& env, KGLTexture* frame) {
    const bool plain = config_.layout == MediaTexLayoutMode::plain;
    // An opaque plain picture has no alpha to convert, so the pass is saved and any earlier result
    // is dropped.
    if (plain && frame->opaque) {
        processed_ = nullptr;
        return;
    }
    KGL::Extent2D size = frame->size;
    if (!plain) {
        // At least 4 before halving leaves at least 2: side by side, 1920 x 1080 becomes 960 x
        // 1080, and a width of 1 becomes 2. Layouts other than plain and side by side halve the
        // height.
        size = {std::max(size.width, 4u), std::max(size.height, 4u)};
        (config_.layout == MediaTexLayoutMode::sideBySide ? size.width : size.height) /= 2;
    }
    // The target is reused while the size stays the same; if it can't be created, the next frame
    // tries again.
    if (!processed_ || processed_->size != size) {
        processed_ = env.graphic->getKGLGraphic()->createRenderTarget(size);
        if (!processed_) return;
        processed_->colorTexture->premultiplied = false;
    }
    ReLayoutAlphaPainter* painter = env.graphic->getReLayoutAlphaPainter();
    // A plain frame knows whether its colours are premultiplied; for a double picture the
    // configuration has to say so.
    painter->setUniforms(config_.layout, plain ? frame->premultiplied : config_.premultiplied);
    painter->draw(env.graphic->getStandardVertexBuffer(), frame, processed_.get(), nullptr, 0);
}

}  // namespace duzevuzuve
