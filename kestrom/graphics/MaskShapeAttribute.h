#pragma once

#include <Eigen/Core>

namespace duzevuzuve {

// Other values mean no mask.
enum class MaskShape : int { none, circle, rectangle, mirror, linear, heart, star };

// A shape that cuts a picture out. Its place is measured from the picture's centre, 1 being half
// the picture's height.
struct MaskShapeAttribute {
    MaskShape shape = MaskShape::none;
    bool reversal = false;  // cut the shape away instead
    Eigen::Vector2f offset{0.f, 0.f};
    Eigen::Vector2f scale{1.f, 1.f};
    float angle = 0.f;  // degrees
    float cornerRadius = 0.f;
    float feathering = 0.001f;  // softness of the outline

    bool operator==(const MaskShapeAttribute&) const = default;
};

}  // namespace duzevuzuve
