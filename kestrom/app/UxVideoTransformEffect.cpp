/*
 * Asks the engine's effect for its place, size and turn at a given time. The lookup by
 * "vtransform" can come back null, so each answer has a fallback, and times pass through
 * usableTime() first.
 */
#include "kestrom/app/UxVideoTransformEffect.h"

#include "kestrom/app/Numbers.h"
#include "kestrom/effects/VideoTransformEffect.h"

using duzevuzuve::Effect;
using duzevuzuve::VideoTransformEffect;

UxVec3 UxVideoTransformEffect::getTimePosition(int64_t time) const {
    return ask([=](Effect& effect) {
        const auto* transform = effect.as<VideoTransformEffect>("vtransform");
        if (!transform) return UxVec3();
        const Eigen::Vector3f v = transform->getTimeTranslate(usableTime(time));
        return UxVec3{v.x(), v.y(), v.z()};
    });
}

UxVec2 UxVideoTransformEffect::getTimeScale(int64_t time) const {
    // The fallback is 1 for both sides, as a scale of 0 would make the clip vanish.
    return ask(UxVec2{1, 1}, [=](Effect& effect) {
        const auto* transform = effect.as<VideoTransformEffect>("vtransform");
        if (!transform) return UxVec2{1, 1};
        const Eigen::Vector2f v = transform->getTimeScale(usableTime(time));
        return UxVec2{v.x(), v.y()};
    });
}

double UxVideoTransformEffect::getTimeRotate(int64_t time) const {
    return ask([=](Effect& effect) {
        const auto* transform = effect.as<VideoTransformEffect>("vtransform");
        // The angle comes first and its axis after it: (90, 0, 0, -1) gives 90.
        return transform ? transform->getTimeRotate(usableTime(time)).x() : 0.0;
    });
}
