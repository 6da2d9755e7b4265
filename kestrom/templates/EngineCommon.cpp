/*
 * Turns the "json..." properties into the placement of a template. onCheckJsonProp() stores a
 * value and marks the group as changed; onNtifyDirtyInfos() later derives aspect and scale from
 * the stored setting and gives them to the transformer.
 */
#include "kestrom/templates/EngineCommon.h"

#include <limits>

#include "kestrom/core/SaturatingCast.h"

namespace duzevuzuve {
namespace {

constexpr double kSmallestSize = 0.01;

bool given(const Eigen::Vector2f& aspect) {
    return aspect.x() >= kSmallestSize && aspect.y() >= kSmallestSize;
}

}  // namespace

// All three numbers must be given. This also keeps the divisions by either side of the aspect
// below away from zero.
bool EngineJsonCommonSetting::validScaleAspectSetting() const {
    return given(aspect) && scale >= kSmallestSize;
}

float EngineJsonCommonSetting::getAspect(bool isEngine1, bool isTextSticker) const {
    if (isEngine1 || isTextSticker || !validScaleAspectSetting()) return 1.f;
    return aspect.x() / aspect.y();
}

// Engine 1 draws into a square 2 units wide, of which the template takes up aspect.x. For scale
// 0.5 and aspect.x 1 the square gets 2 * 0.5 / 1 = 1, so that the template itself covers 0.5.
float EngineJsonCommonSetting::getDefaultScale(bool isEngine1, bool) const {
    if (!validScaleAspectSetting()) return 1.f;
    return isEngine1 ? 2.f * scale / aspect.x() : scale;
}

void EngineCommon::addJsonProp(EffectDesc& desc) {
    constexpr int64_t kMax = std::numeric_limits<int64_t>::max();
    desc.addProp("jsondur", int64_t{0}, 0, kMax);
    desc.addProp("jsonscale", 1.0, 0.0, 100.0);
    desc.addProp("jsonaspect", Eigen::Vector2f(0.f, 0.f));
    desc.addProp("jsonplaymode", int64_t{0}, 0, 100);
    desc.addProp("drawbg", int64_t{0}, 0, 1);
    desc.addProp("jsonettime", int64_t{-1}, -1, kMax);
}

bool EngineCommon::onCheckJsonProp(const std::string& name, const PropValue& value) {
    if (name == "jsondur") {
        jsonDuration_ = value.getIntValue(-1);
    } else if (name == "jsonscale") {
        json_.scale = float(value.getFloatValue(-1));
    } else if (name == "jsonaspect") {
        json_.aspect = value.getVec2Value(-1);
    } else if (name == "jsonplaymode") {
        jsonPlayMode_ = int(value.getIntValue(-1));
    } else if (name == "drawbg") {
        drawBackground_ = value.getIntValue(-1) != 0;
    } else if (name == "jsonettime") {
        jsonEditTime_ = value.getIntValue(-1);
    } else {
        return false;
    }
    // The attribute carries no value: it only signals that the fields above have changed.
    setDirtyAttributeLocked(kAttrJsonProp, nullptr);
    return true;
}

void EngineCommon::onNtifyDirtyInfos(VideoCommRenderEnv& env, ParticularAttributes& attrs) {
    // Without a change the transformer keeps the aspect and ratio it has.
    if (!attrs.contains(kAttrJsonProp)) return;
    const bool isEngine1 = generation_ == 1, isTextSticker = role_ == kEngineTextSticker;
    transformer_.setVideoAspect(json_.getAspect(isEngine1, isTextSticker));
    transformer_.setVideoCanvasSizeRatio(json_.getDefaultScale(isEngine1, isTextSticker), false);
}

}  // namespace duzevuzuve
