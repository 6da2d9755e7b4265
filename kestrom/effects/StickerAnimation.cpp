/*
 * Turns a moment in a sticker's life into a matrix and an opacity.
 * StickerAnimationInfo::getAnimation picks the phase and the progress in it; the StickerAnimation
 * it returns works out the rest from its kind, progress and repeat alone. A kind affects the
 * matrix or the alpha, not both, and the other getter then answers with its neutral value.
 */
#include "kestrom/effects/StickerAnimation.h"

#include <Eigen/Geometry>
#include <algorithm>
#include <cmath>
#include <numbers>

namespace duzevuzuve {

namespace {

using Eigen::Matrix4f;
using Eigen::Vector3f;

enum Kind : uint8_t {
    kFadeIn = 1,
    kGrowFromNothing = 2,
    kShrinkIntoPlace = 3,
    kEnterFromLeft = 4,
    kEnterFromRight = 5,
    kEnterFromBelow = 6,
    kEnterFromAbove = 7,
    kFadeOut = 8,
    kGrowAway = 9,
    kShrinkAway = 10,
    kLeaveLeft = 11,
    kLeaveRight = 12,
    kLeaveUp = 13,
    kLeaveDown = 14,
    kRise = 15,
    kSwayFromTop = 16,
    kBlink = 17,
    kTurnLeft = 18,
    kTurnRight = 19,
    kTurnAroundY = 20,
    kTurnAroundX = 21,
    kSwayFromBottom = 22,
};

float bezier(float t, float p0, float p1, float p2, float p3) {
    float s = 1 - t;
    return s * s * s * p0 + 3 * s * s * t * p1 + 3 * s * t * t * p2 + t * t * t * p3;
}

// Control points a third apart make this practically a straight line: 0.5 gives 0.499985.
float ease(float t) {
    return bezier(t, 0, 0.3333f, 0.66666f, 1);
}

Matrix4f scale(float s) {
    return Eigen::Vector4f(s, s, 1, 1).asDiagonal();
}

Matrix4f translate(float x, float y) {
    return Eigen::Affine3f(Eigen::Translation3f(x, y, 0)).matrix();
}

// A turn about a point of the canvas that looks round whatever the canvas's aspect.
Matrix4f rotate(float aspect, double angle, const Vector3f& axis,
                const Vector3f& pivot = {0, 0, 0}) {
    // The turn happens with x stretched by the aspect, so that both axes have equal units, and the
    // pivot must be stretched too. At an aspect of 2, a pivot at x = 1 lies at 2.
    Vector3f center(aspect * pivot.x(), pivot.y(), pivot.z());
    Eigen::Affine3f turn = Eigen::Translation3f(center) *
                           Eigen::AngleAxisf(static_cast<float>(angle), axis) *
                           Eigen::Translation3f(-center);
    // Flat again afterwards: the GPU would clip what has a depth beyond 1.
    return Eigen::Vector4f(1 / aspect, 1, 0, 1).asDiagonal() * turn.matrix() *
           Eigen::Vector4f(aspect, 1, 1, 1).asDiagonal();
}

}  // namespace

// Keeps the fraction of the cycles done: progress 0.75 with repeat 2 gives 1.5 and so 0.5. A whole
// number gives 0, the start of a cycle.
float StickerAnimation::cycle() const {
    double whole;
    return static_cast<float>(std::modf(progress * repeat, &whole));
}

Matrix4f StickerAnimation::getAniMatrix(float aspect) const {
    constexpr float kSwayAngle = 0.15f;
    float u = cycle();
    float e = ease(u);
    double turn = 2 * std::numbers::pi * e;
    switch (kind) {
        case kGrowFromNothing:
            return scale(e);
        case kShrinkIntoPlace:
            return scale(1.5f - 0.5f * e);
        case kEnterFromLeft:
            // Runs from -1 to 0. The canvas spans 2 units, so this is half its width.
            return translate(e - 1, 0);
        case kEnterFromRight:
            return translate(1 - e, 0);
        case kEnterFromBelow:
            return translate(0, e - 1);
        case kEnterFromAbove:
            return translate(0, 1 - e);
        case kGrowAway:
            return scale(1 + 0.5f * e);
        case kShrinkAway:
            return scale(1 - 0.5f * e);
        case kLeaveLeft:
            return translate(-e, 0);
        case kLeaveRight:
            return translate(e, 0);
        case kLeaveUp:
            return translate(0, e);
        case kLeaveDown:
            return translate(0, -e);
        case kRise:
            // Takes the plain cycle instead of the eased one, to start fast and slow down: halfway
            // it has already risen by 0.875.
            return translate(0, 1 - std::pow(1 - u, 3.0f));
        case kSwayFromTop:
            // One full sine per cycle, so that the sway begins and ends upright. It peaks at 0.15
            // radians, about 8.6 degrees, to either side.
            return rotate(aspect, kSwayAngle * std::sin(turn), Vector3f::UnitZ(), {0, 1, 0});
        case kTurnLeft:
            return rotate(aspect, turn, Vector3f::UnitZ());
        case kTurnRight:
            return rotate(aspect, -turn, Vector3f::UnitZ());
        case kTurnAroundY:
            return rotate(aspect, turn, Vector3f::UnitY());
        case kTurnAroundX:
            return rotate(aspect, turn, Vector3f::UnitX());
        case kSwayFromBottom:
            return rotate(aspect, kSwayAngle * std::sin(turn), Vector3f::UnitZ(), {0, -1, 0});
        default:
            return Matrix4f::Identity();
    }
}

float StickerAnimation::getAniAlpha() const {
    switch (kind) {
        case kFadeIn:
        case kBlink:
            return ease(cycle());
        case kFadeOut:
            return 1 - ease(cycle());
        default:
            return 1;
    }
}

// With a duration of 1000000, an entrance of 200000 and an exit of 300000, the exit starts at
// 700000 and the middle lasts 500000. Time 450000 is then 250000 into the middle, a progress of
// 0.5.
StickerAnimation StickerAnimationInfo::getAnimation(int64_t time, int64_t duration) const {
    static constexpr int64_t kShortestPhase = 100;
    const auto& [entrance, middle, exit] = slots;
    int64_t exitStart = duration - exit.duration;
    // Entrance and exit may meet exactly, which leaves the middle no time.
    if (time < 0 || exitStart < entrance.duration) return {};

    auto at = [](const Slot& slot, int64_t elapsed, int64_t length) {
        // An exit without duration is still reached when time equals duration. The lower bound
        // makes that 0 / 100 = 0, where 0 / 0 would be NaN and spoil the matrix.
        return StickerAnimation{
            slot.kind, double(elapsed) / double(std::max(length, kShortestPhase)), slot.repeat};
    };
    if (time < entrance.duration) return at(entrance, time, entrance.duration);
    if (time < exitStart) {
        return at(middle, time - entrance.duration, exitStart - entrance.duration);
    }
    return at(exit, time - exitStart, exit.duration);
}

}  // namespace duzevuzuve
