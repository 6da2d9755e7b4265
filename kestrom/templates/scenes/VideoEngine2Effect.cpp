/*
 * Chooses the filter's moment in the template: type 0 stands where "power" puts it, other types
 * let time run through the shared mapping in a loop.
 */
#include "kestrom/templates/scenes/VideoEngine2Effect.h"

namespace Engine2 {

VideoEngine2Filter::VideoEngine2Filter(std::weak_ptr<EffectHost> host)
    : VideoEngine2Effect(std::move(host), "engine2filter", kEngineFilter) {
    desc.addProp("filtertype", 0, 0, 10);
    desc.addProp("power", 1.0, 0.0, 1.0);
    power_.setValue(-1, 1.f);
}

bool VideoEngine2Filter::onCheckProp(const std::string& name, const PropValue& value) {
    if (name == "power") {
        propValueToKeyFrameMapper(value, power_);
    } else if (name == "filtertype") {
        type_ = value.getIntValue(-1);
        jsonPlayMode_ = type_ ? kPlayLooped : kPlayStretched;
    } else {
        return VideoEngine2Effect::onCheckProp(name, value);
    }
    return true;
}

int64_t VideoEngine2Filter::getDesignTime(int64_t t, int64_t duration) const {
    if (type_) return VideoEngine2Effect::getDesignTime(t, duration);
    // A power of 0.5 with a start of 1,000,000 and a span of 3,000,000 gives 2,500,000. Since
    // power_ has key frames, t can still move the moment.
    return windowStart_ + int64_t(double(power_.linear(t)) * double(getDesignSpan()));
}

}  // namespace Engine2
