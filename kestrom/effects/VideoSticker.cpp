/*
 * Creates stickers by type name and draws their texture with a matrix and an opacity that join two
 * sources: the transform's key frames and the animation. A kind of sticker supplies texture,
 * transformer and time, and the shared drawing code sets the painter up from them.
 */
#include "kestrom/effects/VideoSticker.h"

#include "kestrom/graphics/StandardPainter.h"

namespace duzevuzuve {

std::shared_ptr<VideoEffect> VideoSticker::CreateVideoSticker(std::weak_ptr<EffectHost> host,
                                                              const std::string& type) {
    auto sticker = StickerFactory::create(host, type);
    // An effect from this fallback isn't marked as a sticker.
    if (!sticker) return VideoEffect::CreateVideoEffect(host, type);
    sticker->setSticker(true);
    return sticker;
}

void VideoSticker::drawSticker(VideoCommRenderEnv& env, VideoCustomRenderInfo& info,
                               VideoCanvasAffineTransformer& transformer, const TimePoint& point,
                               KGLTexture* texture, KGLVertexBuffer* mesh) {
    if (!texture) return;
    auto* painter = env.graphic->getStandardPainter();
    painter->resetUniforms();
    // Has to follow the reset, which would otherwise wipe out the matrix and opacity set here.
    updateUniforms(env, *painter, transformer, point);
    painter->texPremultied = texture->premultiplied;
    painter->draw(mesh ? mesh : env.graphic->getStandardVertexBuffer(), texture, info.target,
                  nullptr, painter->getGsoIndex(PipelineBlendState::over));
}

void VideoSticker::updateUniforms(VideoCommRenderEnv& env, StandardPainter& painter,
                                  VideoCanvasAffineTransformer& transformer,
                                  const TimePoint& point) {
    auto [time, duration] = point;
    Eigen::Vector3f offset = getAffineTranslate(env, time, duration);
    transformer.applyAffine();
    Eigen::Matrix4f mvp = transformer.getMatrix();
    float alpha = getAlpha(env, time);
    // While subtitles are edited the animation is left out, so the sticker rests where its
    // transform puts it, unless its kind ignores that mode.
    if (!env.states->inSubtitleEditMode() || ignoresEditMode()) {
        StickerAnimation animation = getAnimation().getAnimation(time, duration);
        // Multiplied from the left, the animation moves the sticker after it has been placed, in
        // canvas space; hence the canvas's aspect. Opacities multiply: 0.5 and 0.5 give 0.25.
        mvp = animation.getAniMatrix(transformer.getCanvasAspect()) * mvp;
        alpha *= animation.getAniAlpha();
    }
    painter.setMVP(&mvp, offset);
    painter.alpha = alpha;
}

void* VideoSticker::QueryInterface(std::string_view id) {
    return id == "vsticker" ? this : VideoTransformEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
