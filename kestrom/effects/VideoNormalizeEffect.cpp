/*
 * Puts a clip's picture on the canvas in up to three steps: cut a piece out, work out its matrix,
 * then draw it over a background or over what lies below. The record's opaque flag splits the
 * work: the base of the frame uses one transformer and may get a background, an overlay uses the
 * other and may get a blend mode. Asking for the best size ahead of drawing goes through the same
 * placing code, so that both agree on where the picture lies. Properties are offered to the
 * cutter, the background, this effect and its base class in turn.
 */
#include "kestrom/effects/VideoNormalizeEffect.h"

#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/PIPBlendModePainter.h"
#include "kestrom/graphics/StandardPainter.h"

namespace duzevuzuve {

void VideoFrameCutter::AddProp(EffectDesc& desc) {
    // The first two numbers are the piece's position and the last two its size, as shares of the
    // frame; the default is the whole frame.
    desc.addProp("cutrect", Eigen::Vector4f(0, 0, 1, 1));
    desc.addProp("cutrot", Eigen::Vector3f(0, 0, 0));
}

bool VideoFrameCutter::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "cutrect") {
        const Eigen::Vector4f rect = value.getVec4Value(-1);
        calculator_.setViewPort(rect.head<2>(), rect.tail<2>());
    } else if (name == "cutrot") {
        calculator_.setRotateXYZ(value.getVec3Value(-1));
    } else {
        // False lets the caller offer the name to the next taker.
        return false;
    }
    av_log(nullptr, AV_LOG_INFO, "framecutter %s changed\n", name.c_str());
    return true;
}

// The result belongs to the cutter or is the frame itself, so the caller must not free it. A cut
// piece lasts until the next call, which may draw over it or replace its target.
KGLTexture* VideoFrameCutter::drawCutTarget(VideoCommRenderEnv& env, KGLTexture* frame) {
    if (!calculator_.isCutActive()) {
        target_ = nullptr;
        return frame;
    }
    calculator_.setVideoAspect(getSizeRatio(frame->size, kOrientation0));
    const Eigen::Vector2f part = calculator_.getViewPortSize();
    // Half the width and a quarter of the height of a 1920 x 1080 frame ask for 960 x 270;
    // fractions of a pixel are dropped before the lower limit is applied.
    const KGL::Extent2D size = limitMinSize(
        {uint32_t(part.x() * frame->size.width), uint32_t(part.y() * frame->size.height)}, 4);
    // The target is used again from frame to frame and made anew only when the piece changes its
    // size.
    if (!target_ || target_->size != size) {
        target_ = env.graphic->getKGLGraphic()->createRenderTarget(size);
    }
    if (!target_) return frame;  // a piece so thin that no picture can have its shape

    StandardPainter* painter = env.graphic->getStandardPainter();
    // The Graphic hands the same painter to others as well, so values left from an earlier draw
    // must go first. A reset after the matrix is set would lose it.
    painter->resetUniforms();
    painter->setMVP(&calculator_.getMatrix());
    painter->texPremultied = frame->premultiplied;
    painter->draw(env.graphic->getStandardVertexBuffer(), frame, target_.get(), nullptr, 0);
    return target_->colorTexture.get();
}

VideoNormalizeEffect::VideoNormalizeEffect(std::weak_ptr<EffectHost> host)
    : VideoTransformEffect(host), background_(host) {
    desc.name = "vnorm";
    VideoFrameCutter::AddProp(desc);
    VideoBackGroundPainter::AddProp(desc);
    desc.addProp("vchratio", 0.1, 0.01, 20.0);
    desc.addProp("blendmode", 0, 0, 10);
    desc.addProp("alwaysbg", 0, 0, 1);
}

bool VideoNormalizeEffect::onCheckProp(const std::string& name, const PropValue& value) {
    av_log(nullptr, AV_LOG_INFO, "normEffect %s changed\n", name.c_str());
    // The first taker that knows the name ends the search, so a new property here must not share a
    // name with one of theirs.
    if (cutter_.onCheckProp(name, value) || background_.onCheckProp(name, value)) return true;
    if (name == "vchratio") {
        overlayTransformer_.setVideoCanvasSizeRatio(float(value.getFloatValue(-1)), true);
    } else if (name == "blendmode") {
        blendMode_ = int(value.getIntValue(-1));
    } else if (name == "alwaysbg") {
        alwaysBackground_ = value.getIntValue(-1) != 0;
    } else {
        return VideoTransformEffect::onCheckProp(name, value);
    }
    return true;
}

bool VideoNormalizeEffect::onCheckStrProp(const std::string& name, const PropStrValue& value) {
    return background_.onCheckStrProp(name, value);
}

bool VideoNormalizeEffect::doTickSource(VideoCommRenderEnv& env, int64_t t, int64_t parentDur) {
    // A true result means that the base class has dealt with this tick. Otherwise the background's
    // source is switched on or off by range, and between the two ranges it stays as it was.
    if (VideoTransformEffect::doTickSource(env, t, parentDur)) return true;
    if (inActiveRange(t)) {
        background_.activeBGSource(true);
    } else if (inDeactiveRange(t)) {
        background_.activeBGSource(false);
    }
    return false;
}

// Both aspects must be set before applyAffine, since the matrix is built from them. The result
// refers to a member that the next call for the same kind of clip overwrites, so use it before
// placing again.
VideoCanvasAffineTransformer& VideoNormalizeEffect::place(VideoCommRenderEnv& env,
                                                          const VideoCustomRenderInfo& info,
                                                          KGL::Extent2D picture) {
    VideoCanvasAffineTransformer* transformer = &overlayTransformer_;
    if (info.opaque) transformer = &mainTransformer_;
    setAffineInfo(env, *transformer, getEffectTime(info.pts), true);
    transformer->setCanvasAspect(getSizeRatio(info.target->size, kOrientation0));
    transformer->setVideoAspect(getSizeRatio(picture, kOrientation0));
    transformer->applyAffine();
    return *transformer;
}

KGL::Extent2D VideoNormalizeEffect::getShownSize(VideoCommRenderEnv& env,
                                                 const VideoCustomRenderInfo& info,
                                                 KGL::Extent2D picture) {
    // With a cut, doRender places the piece and not the whole frame, so the frame's size wouldn't
    // tell how large it is shown. An empty size has no aspect to place by.
    if (cutter_.cuts() || picture.width == 0 || picture.height == 0) return {};
    const Eigen::Matrix4f& matrix = place(env, info, picture).getMatrix();
    // What doesn't cover the canvas may lie on its own picture, enlarged.
    if (info.opaque) return matrix.isIdentity() ? info.target->size : KGL::Extent2D{};
    const Eigen::Array2f pixels(float(info.target->size.width), float(info.target->size.height));
    // A matrix column is half a side of the quad in a space 2 units wide, so times the target's
    // size it gives the full side in pixels, turned or not. On 1920 x 1080, (0.5, 0) gives 960 and
    // (0, 0.5) gives 540.
    const auto side = [&](int axis) {
        return uint32_t(std::lround((matrix.col(axis).head<2>().array() * pixels).matrix().norm()));
    };
    const KGL::Extent2D shown{side(0), side(1)};
    // Drawing reads four texels a pixel: of a picture so much smaller it would miss some.
    const bool small = shown.width * 2 <= picture.width && shown.height * 2 <= picture.height;
    // For a 3840 x 2160 picture, 1920 x 1080 still counts as small and 2000 x 1125 doesn't. An
    // animated scale would ask for another size from frame to frame.
    return small && !isScaleAnimated() ? limitMinSize(shown, 4) : KGL::Extent2D{};
}

MediaRenderState VideoNormalizeEffect::doRender(VideoCommRenderEnv& env,
                                                VideoCustomRenderInfo& info) {
    const float alpha = getAlpha(env, getEffectTime(info.pts));
    KGLGraphic* gpu = env.graphic->getKGLGraphic();
    KGLRenderTarget* target = info.target;
    // Cutting comes before placing, because the matrix depends on the shape of the piece.
    KGLTexture* picture = cutter_.drawCutTarget(env, info.getImage(0));

    VideoCanvasAffineTransformer& transformer = place(env, info, picture->size);

    const bool covering = info.opaque && mainTransformer_.coversCanvas();
    // Mirroring is tested on its own: it lies in the vertex buffer, so the matrix can be identity
    // while the picture is flipped.
    const bool asItIs = picture->opaque && picture->size == target->size && alpha >= 1.f &&
                        !vmirror_ && !hmirror_ && transformer.getMatrix().isIdentity();
    if (covering && asItIs) {
        gpu->copyTexture(*picture, target);
        return {};
    }

    // The target may come from a pool and the picture may be transparent.
    if (!info.keep) gpu->clearRenderTargetColor(target, clearColor(info.opaque));
    KGLVertexBuffer* quad =
        env.graphic->getStandardVertexBuffer({.flip = vmirror_, .mirror = hmirror_});
    // Only the base of the frame gets a background, and only where it can show: beside the
    // picture, through a faded one, or when it is asked for.
    if (info.opaque && (!covering || alwaysBackground_ || alpha < 1.f)) {
        background_.drawBG(env, picture, quad, transformer.getAffineInfo(), target);
    }
    // Mode 0 means plain drawing over. The base clip takes that way too, whatever its mode.
    if (!info.opaque && blendMode_ >= 1 && blendMode_ <= 10) {
        drawBlended(env.graphic, picture, quad, transformer.getMatrix(), alpha, target);
    } else {
        // The edges of a covering clip lie on the canvas's own: smoothed, they would darken it.
        drawOver(env.graphic, picture, quad, transformer.getMatrix(), alpha, !covering, target);
    }
    return {};
}

void VideoNormalizeEffect::drawBlended(Graphic* graphic, KGLTexture* picture, KGLVertexBuffer* quad,
                                       const Eigen::Matrix4f& place, float alpha,
                                       KGLRenderTarget* target) const {
    PIPBlendModePainter* painter = graphic->getPIPBlendModePainter();
    painter->resetUniforms();
    painter->setMVP(&place);
    painter->blendType = blendMode_;
    painter->alpha = alpha;
    painter->texPremultied = picture->premultiplied;
    painter->draw(quad, picture, target, nullptr, 0);
}

void VideoNormalizeEffect::drawOver(Graphic* graphic, KGLTexture* picture, KGLVertexBuffer* quad,
                                    const Eigen::Matrix4f& place, float alpha, bool smoothEdges,
                                    KGLRenderTarget* target) const {
    StandardPainter* painter = graphic->getStandardPainter();
    painter->resetUniforms();
    painter->setMVP(&place);
    painter->alpha = alpha;
    painter->texPremultied = picture->premultiplied;
    painter->smooth = !place.isIdentity();
    if (smoothEdges) painter->smoothEdges(place, target->size);
    painter->draw(quad, picture, target, nullptr, painter->getGsoIndex(PipelineBlendState::over));
}

void VideoNormalizeEffect::deleteGpuResource(Graphic* graphic) {
    cutter_.deleteGpuResource();
    background_.deleteGpuResource(graphic);
    VideoTransformEffect::deleteGpuResource(graphic);
}

void* VideoNormalizeEffect::QueryInterface(std::string_view id) {
    return id == "vnorm" ? this : VideoTransformEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
