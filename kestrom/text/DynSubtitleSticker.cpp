#include "kestrom/text/DynSubtitleSticker.h"

#include <algorithm>
#include <cmath>

namespace duzevuzuve {

DynSubtitleSticker::DynSubtitleSticker(std::weak_ptr<EffectHost> host)
    : VideoSubtitleSticker(std::move(host)) {
    desc.name = "dynsubtitle";
    desc.addProp("movedir", int(kRightwards), 0, 3);
    desc.addProp("moveloop", 0, 0, 1);
    desc.addProp("movespeed", 0.5, 0.001, 200.0);
    desc.addProp("duradaptmv", 0, 0, 1);
    desc.addProp("mventeroff", Eigen::Vector3f(0, 0, 0));
    desc.addProp("mvleaveoff", Eigen::Vector3f(0, 0, 0));
}

bool DynSubtitleSticker::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "movedir") {
        direction_ = value.getIntValue(-1);
    } else if (name == "moveloop") {
        loop_ = value.getIntValue(-1) != 0;
    } else if (name == "movespeed") {
        speed_ = std::min(std::max(0.001, value.getFloatValue(-1)), 200.0);
    } else if (name == "duradaptmv") {
        fitToDuration_ = value.getIntValue(-1) != 0;
    } else if (name == "mventeroff") {
        enterOffset_ = value.getVec3Value(-1);
    } else if (name == "mvleaveoff") {
        leaveOffset_ = value.getVec3Value(-1);
    } else {
        return VideoSubtitleSticker::onCheckProp(name, value);
    }
    return true;
}

Eigen::Vector3f DynSubtitleSticker::getAffineTranslate(const VideoCommRenderEnv& env, int64_t t,
                                                       int64_t parentDur) {
    Eigen::Vector3f position = getVec3Val("position");
    if (env.states->inSubtitleEditMode() && !ignoresEditMode()) return position;

    const int axis = direction_ == kLeftwards || direction_ == kRightwards ? 0 : 1;
    const float size = transformer_.getBoundingSize()[axis];
    const double outside = size / 2 + 1;  // the caption's middle when it just can't be seen
    double place;                         // from -outside to outside
    if (fitToDuration_) {
        const double from = enterOffset_[axis] - outside, to = outside - leaveOffset_[axis];
        place = from + (to - from) * t / parentDur;
    } else {
        const double speed = 2 * speed_;  // the frame is 2 units wide
        const double crossing = (size + 2) / speed, pause = 0.5;
        const double seconds = t / 1e6;
        place = (loop_ ? std::fmod(seconds, crossing + pause) : seconds) * speed - outside;
    }
    const bool forwards = direction_ == kRightwards || direction_ == kUpwards;
    position[axis] = forwards ? place : -place;
    return position;
}

void* DynSubtitleSticker::QueryInterface(std::string_view id) {
    return id == "dynsubtitle" ? this : VideoSubtitleSticker::QueryInterface(id);
}

}  // namespace duzevuzuve
