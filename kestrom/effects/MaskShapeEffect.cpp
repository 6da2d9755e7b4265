/*
 * Draws a shape into a mask of the target's size, then blends the frame through it. Changed
 * properties reach the mappers through onCheckProp(), and doRender() reads them at the effect's
 * time. The mask is drawn again only when these values or the target's size differ from what it
 * shows, while the blend runs for each rendered frame that has a shape. Hearts and stars come from
 * loaded pictures of distances, the other shapes from MaskShapePainter.
 */
#include "kestrom/effects/MaskShapeEffect.h"

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/graphics/ImageIO.h"
#include "kestrom/graphics/MaskShapeFromSDFPainter.h"
#include "kestrom/graphics/MaskShapePainter.h"
#include "kestrom/graphics/MaskingBlendPainter.h"

namespace duzevuzuve {
namespace {

// Half the height of a shape whose scale is 1, in half heights of the frame.
constexpr float kShapeSize = 0.25f;
// The pictures of distances leave room around their shapes.
constexpr float kDistancesSize = kShapeSize * 1.5f;

}  // namespace

// The transformer lays out a whole picture of distances, hence 0.25 * 1.5 = 0.375, while
// MaskShapePainter gets the 0.25 of the shape itself.
MaskShapeEffect::MaskShapeEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)), transformer_(kDistancesSize, true) {
    const Eigen::Vector2f noOffset(0, 0), unitScale(1, 1);
    desc.name = "maskshape";
    desc.addProp("maskshape", 0, 0, 6);
    desc.addProp("maskreversal", 0, 0, 1);
    desc.addProp("maskoffset", noOffset);
    desc.addProp("maskscale", unitScale);
    desc.addProp("maskangle", 0.0, 0.0, 360.0);
    desc.addProp("maskfeathering", 0.002, 0.001, 1.0);
    desc.addProp("maskcornerr", 0.0, 0.0, 1.0);
    // The mappers start from zeroValue(), so the defaults of scale and feathering, which aren't
    // zero, are set here too. Without this they would be missing until their property changes.
    scale_.setValue(-1, unitScale);
    feathering_.setValue(-1, 0.002f);
}

// Shape and reversal take just the value at -1, so they stay the same for the whole effect; the
// other properties bring their key frames along. Names that aren't handled here return false.
bool MaskShapeEffect::onCheckProp(const std::string& name, const PropValue& value) {
    av_log(nullptr, AV_LOG_INFO, "MaskShapeEffect %s changed\n", name.c_str());
    if (name == "maskshape") {
        shape_ = MaskShape(value.getIntValue(-1));
    } else if (name == "maskreversal") {
        reversal_ = value.getIntValue(-1) != 0;
    } else if (name == "maskoffset") {
        propValueToKeyFrameMapper(value, offset_);
    } else if (name == "maskscale") {
        propValueToKeyFrameMapper(value, scale_);
    } else if (name == "maskangle") {
        propValueToKeyFrameMapper(value, angle_);
    } else if (name == "maskfeathering") {
        propValueToKeyFrameMapper(value, feathering_);
    } else if (name == "maskcornerr") {
        propValueToKeyFrameMapper(value, cornerRadius_);
    } else {
        return false;
    }
    return true;
}

// Every clip of an editing session has a mask, most of them without a shape.
bool MaskShapeEffect::doesEffectWork(VideoCommRenderEnv&, int64_t, int64_t) {
    // Depends on the order of MaskShape: what counts as a shape must lie between circle and star.
    // doRender() tests the same range.
    return shape_ >= MaskShape::circle && shape_ <= MaskShape::star;
}

// While subtitles are edited, the base values replace the key-framed ones, so the mask stands
// still whatever t is.
MaskShapeAttribute MaskShapeEffect::attributeAt(VideoCommRenderEnv& env, int64_t t) const {
    const bool frozen = env.states->inSubtitleEditMode();
    const auto value = [&](const auto& mapper) {
        return frozen ? mapper.base() : mapper.linear(t);
    };
    return {.shape = shape_,
            .reversal = reversal_,
            .offset = value(offset_),
            .scale = value(scale_),
            .angle = value(angle_),
            .cornerRadius = value(cornerRadius_),
            .feathering = value(feathering_)};
}

MediaRenderState MaskShapeEffect::doRender(VideoCommRenderEnv& env, VideoCustomRenderInfo& info) {
    const MaskShapeAttribute wanted = attributeAt(env, getEffectTime(info.pts));
    // The distances belong to a single shape, so they must go before drawn_ is overwritten below;
    // afterwards the change could no longer be seen, and a star would be drawn from the heart's
    // picture.
    if (wanted.shape != drawn_.shape) distances_ = nullptr;
    if (wanted.shape < MaskShape::circle || wanted.shape > MaskShape::star) {
        info.directDraw(env);
        // Without a mask the next render with a shape draws a new one, even if its values equal
        // those in drawn_.
        mask_ = nullptr;
        return {};
    }
    const bool fits = mask_ && mask_->size == info.target->size;
    if (!fits) mask_ = env.graphic->getKGLGraphic()->createRenderTarget(info.target->size);
    // A new target holds no shape yet, so it is drawn even when the values are the same. Without
    // key frames, and at a constant size, later frames skip this step.
    if (!fits || wanted != drawn_) {
        // drawMask() reads its values from drawn_, so this has to come first.
        drawn_ = wanted;
        drawMask(env.graphic);
    }

    MaskingBlendPainter* painter = env.graphic->getMaskingBlendPainter();
    painter->hollow_out = drawn_.reversal;
    painter->draw({.vertexBuffer = env.graphic->getStandardVertexBuffer(),
                   .textures = {info.getImage(0), mask_->colorTexture.get()}},
                  info.target, nullptr, painter->getGsoIndex(PipelineBlendState::copy));
    return {};
}

void MaskShapeEffect::drawMask(Graphic* graphic) {
    if (drawn_.shape == MaskShape::heart || drawn_.shape == MaskShape::star) {
        return drawDistances(graphic);
    }
    MaskShapePainter* painter = graphic->getMaskShapePainter();
    painter->setMaskShapeAttribute(drawn_, kShapeSize);
    painter->aspect = getSizeRatio(mask_->size, kOrientation0);
    painter->draw({.vertexBuffer = graphic->getStandardVertexBuffer()}, mask_.get(), nullptr, 0);
}

void MaskShapeEffect::drawDistances(Graphic* graphic) {
    // Clearing comes before loading, so a picture that can't be loaded leaves an empty mask
    // instead of the previous shape. At scale 1 the picture also covers only a part of the mask.
    graphic->getKGLGraphic()->clearRenderTargetColor(mask_.get(), {0, 0, 0, 0});
    if (!distances_) distances_ = loadMaskSDFToTexture(drawn_.shape);
    if (!distances_) return;

    // A single factor for both directions keeps the picture's proportions: a scale of (2, 0.5)
    // draws it at 0.5.
    const float scale = drawn_.scale.minCoeff();
    transformer_.setVideoAspect(getSizeRatio(distances_->size, kOrientation0));
    transformer_.setCanvasAspect(getSizeRatio(mask_->size, kOrientation0));
    // About the negative z axis, a positive angle turns the opposite way from one about the
    // positive axis.
    transformer_.setRotate({drawn_.angle, 0, 0, -1}, false);
    transformer_.setTranslate({drawn_.offset.x(), drawn_.offset.y(), 0});
    transformer_.setScale({scale, scale});
    // Has to follow the setters and precede getMatrix(), whose address the painter receives below.
    transformer_.applyAffine();

    MaskShapeFromSDFPainter* painter = graphic->getMaskShapeFromSDFPainter();
    painter->setMVP(&transformer_.getMatrix());
    painter->setFeathering(drawn_.feathering);
    painter->draw(graphic->getStandardVertexBuffer(), distances_.get(), mask_.get(), nullptr, 0);
}

// drawn_ may keep its values: with mask_ gone, the next doRender() creates and draws the mask
// anew.
void MaskShapeEffect::deleteGpuResource(Graphic* graphic) {
    distances_ = nullptr;
    mask_ = nullptr;
    VideoEffect::deleteGpuResource(graphic);
}

void* MaskShapeEffect::QueryInterface(std::string_view id) {
    // The pointer loses its type here, so whoever asks for "maskshape" must cast it back to
    // exactly MaskShapeEffect*.
    return id == "maskshape" ? this : VideoEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
