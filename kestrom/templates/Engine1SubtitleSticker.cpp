/*
 * Draws a theme around a text: it brings the text's texture up to date, mirrors it if asked, puts
 * it before the other images and hands them all to renderEngineImage().
 */
#include "kestrom/templates/Engine1SubtitleSticker.h"

#include "kestrom/graphics/StandardPainter.h"

namespace Engine1 {

bool Engine1SubtitleSticker::drawTheme(VideoCommRenderEnv& env, const VideoCustomRenderInfo& info) {
    KGLTexture* text = getText(env.graphic);
    if (!text) return true;
    VideoCustomRenderInfo filled = info;
    // The order fixes the slot numbers: text 0, user's pictures from 1, then the frame. With two
    // pictures the frame is in slot 3, the number that needInputImage() computes.
    filled.restartImages(text);
    filled.addImages(getSlotPictures(env));
    filled.addImages(info.images);
    const auto [time, duration] = getEffectTimePoint(info.pts);
    return renderEngineImage(env, filled, time, duration);
}

KGLTexture* Engine1SubtitleSticker::getText(Graphic* graphic) {
    // A new text makes the mirrored copy stale; dropping it forces a redraw below. Otherwise the
    // copy is reused until the layout changes.
    if (configer_.getPainter().updateEngine1TextTexture(graphic, text_)) mirroredText_ = nullptr;
    const TextureLayout layout{.flip = vmirror_, .mirror = hmirror_};
    if (!text_ || layout == TextureLayout()) return text_.get();
    if (!mirroredText_ || layout != layout_) {
        mirroredText_ = graphic->getKGLGraphic()->createRenderTarget(text_->size);
        if (!mirroredText_) return nullptr;
        layout_ = layout;
        StandardPainter* painter = graphic->getStandardPainter();
        painter->resetUniforms();
        painter->texPremultied = text_->premultiplied;
        painter->draw(graphic->getStandardVertexBuffer(layout), text_.get(), mirroredText_.get(),
                      nullptr, painter->getGsoIndex(PipelineBlendState::copy));
    }
    return mirroredText_->colorTexture.get();
}

void Engine1SubtitleSticker::deleteGpuResource(Graphic* graphic) {
    text_ = nullptr;
    mirroredText_ = nullptr;
    TextSticker::deleteGpuResource(graphic);
}

}  // namespace Engine1
