#pragma once

#include <Eigen/Core>

namespace duzevuzuve {

// Other values mean no mask.
enum class MaskShape : int { none, circle, rectangle, mirror, linear, heart, star };

// A shape that cuts a picture out.
struct MaskShapeAttribute {
    MaskShape shape = MaskShape::none;
    bool reversal = false;             // cut the shape away instead
    Eigen::Vector2f offset{0.f, 0.f};  // of its centre, NCS
    Eigen::Vector2f scale{1.f, 1.f};
    float angle = 0.f;          // degrees, clockwise
    float cornerRadius = 0.f;   // 1: as round as the shorter side allows
    float feathering = 0.001f;  // softness of the outline

    bool operator==(const MaskShapeAttribute&) const = default;
};

}  // namespace duzevuzuve
