/*
 * Keeps key-frame mappers and two mirror flags in step with the effect's properties, and turns
 * them into placement and opacity for one moment. Values come in through onCheckProp() and are
 * read back through valueAt(), which takes the shared lock for one mapper at a time. The getters
 * that are given a render environment first ask isFrozen() whether to use the base value or the
 * one interpolated for t.
 */
#include "kestrom/effects/VideoTransformEffect.h"

namespace duzevuzuve {

VideoTransformEffect::VideoTransformEffect(std::weak_ptr<EffectHost> host)
    : VideoEffect(std::move(host)) {
    const Eigen::Vector2f unitScale(1, 1);
    // Zero degrees about the negative z axis: a turn is stored as the angle, then the axis.
    const Eigen::Vector4f noTurn(0, 0, 0, -1);
    desc.addProp("ignoreem", 0, 0, 1);
    desc.addProp("position", Eigen::Vector3f(0, 0, 0));
    desc.addProp("rotate", noTurn);
    desc.addProp("scale", unitScale);
    desc.addProp("vmirror", 0, 0, 1);
    desc.addProp("hmirror", 0, 0, 1);
    desc.addProp("alpha", 1.0, 0.0, 1.0);

    // The mappers start with the same values as the properties, so size, turn and opacity are
    // right before any property has been set.
    scale_.setValue(-1, unitScale);
    rotate_.setValue(-1, noTurn);
    alpha_.setValue(-1, 1.f);
}

// Takes no lock itself: the mappers need the effect's lock, which the caller has to hold.
bool VideoTransformEffect::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "position") {
        propValueToKeyFrameMapper(value, position_);
    } else if (name == "rotate") {
        propValueToKeyFrameMapper(value, rotate_);
    } else if (name == "scale") {
        propValueToKeyFrameMapper(value, scale_);
    } else if (name == "alpha") {
        propValueToKeyFrameMapper(value, alpha_);
    } else if (name == "vmirror") {
        // Any integer but 0 mirrors.
        vmirror_ = value.getIntValue(-1) != 0;
    } else if (name == "hmirror") {
        hmirror_ = value.getIntValue(-1) != 0;
    } else {
        // "ignoreem" isn't handled above, so it goes to the base class too.
        return VideoEffect::onCheckProp(name, value);
    }
    return true;
}

void VideoTransformEffect::setAffineInfo(const VideoCommRenderEnv& env,
                                         VideoCanvasAffineTransformer& transformer, int64_t t,
                                         bool withTranslate) const {
    // Asked once, so that turn, size and position are either all frozen or all key-framed.
    const bool frozen = isFrozen(env);
    transformer.setRotate(valueAt(rotate_, t, frozen), false);
    transformer.setScale(valueAt(scale_, t, frozen));
    transformer.setTranslate(withTranslate ? valueAt(position_, t, frozen)
                                           : Eigen::Vector3f(0, 0, 0));
}

Eigen::Vector3f VideoTransformEffect::getAffineTranslate(const VideoCommRenderEnv& env, int64_t t,
                                                         int64_t parentDur) {
    return valueAt(position_, t, isFrozen(env));
}

Eigen::Vector2f VideoTransformEffect::getAffineScale(const VideoCommRenderEnv& env,
                                                     int64_t t) const {
    return valueAt(scale_, t, isFrozen(env));
}

float VideoTransformEffect::getAlpha(const VideoCommRenderEnv& env, int64_t t) const {
    return valueAt(alpha_, t, isFrozen(env));
}

bool VideoTransformEffect::isFrozen(const VideoCommRenderEnv& env) const {
    return env.states->inSubtitleEditMode() && !ignoresEditMode();
}

void* VideoTransformEffect::QueryInterface(std::string_view id) {
    // The pointer loses its type here, so a caller must cast it back to exactly the class that the
    // id stands for.
    return id == "vtransform" ? this : VideoEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
