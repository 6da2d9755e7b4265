/*
 * Computes a mask for each pixel from its distance to a shape's outline. setMaskShapeAttribute
 * turns the attribute into uniforms on the CPU; the shader moves the pixel into the shape's own
 * frame and measures there how deep inside it lies.
 */
#include "kestrom/graphics/MaskShapePainter.h"

#include <algorithm>
#include <cmath>

#include "kestrom/graphics/Camera.h"

namespace duzevuzuve {

MaskShapePainter::MaskShapePainter() {
    addSwitch("shape", &shape_);
    uniforms_.addUniformValue("center", &center_);
    uniforms_.addUniformValue("size", &size_);
    uniforms_.addUniformValue("inverseRot", &inverseRot_);
    uniforms_.addUniformValue("cornerRadius", &cornerRadius_);
    uniforms_.addUniformValue("feathering", &feathering_);
    uniforms_.addUniformValue("aspect", &aspect);
}

// Sizes are half extents, in units of half the target's height, since the shader multiplies x by
// the aspect.
void MaskShapePainter::setMaskShapeAttribute(const MaskShapeAttribute& attribute, float scale) {
    const Eigen::Vector2f size = attribute.scale * scale;
    const float shorter = size.minCoeff();
    const float angle = Camera::radians(attribute.angle);
    const float cosine = std::cos(angle), sine = std::sin(angle);

    shape_ = int(attribute.shape);
    center_ = attribute.offset;
    size_ = size;
    // A radius beyond the shorter half extent would break the rectangle's formula, hence the
    // clamp: size (0.8, 0.4) and a cornerRadius of 1 give 0.4.
    cornerRadius_ = shorter * std::clamp(attribute.cornerRadius, 0.f, 1.f);
    feathering_ = shorter * std::clamp(attribute.feathering, 0.f, 1.f);
    // Filled row by row. With y up it turns counterclockwise, undoing the clockwise angle: at 90
    // degrees (0, -1) goes back to (1, 0).
    inverseRot_.value << cosine, -sine, sine, cosine;
}

std::string MaskShapePainter::getShaderFilterColor() const {
    return R"(
uniform vec2 center;
uniform vec2 size;
uniform mat2 inverseRot;
uniform float cornerRadius;
uniform float feathering;
uniform float aspect;

// 0 outside, 1 further inside than the feathering is wide.
float inside(float depth) {
    float soft = max(feathering, 0.0001);
    return smoothstep(-soft, soft, depth);
}

vec4 filterColor(vec2 tuv) {
    vec2 p = tuv * 2.0 - 1.0 - center;
    p = inverseRot * vec2(p.x * aspect, p.y);
    float shorter = min(size.x, size.y);
    float value = 1.0;
    if (shape == 1) {
        value = inside(shorter - length(p));
    } else if (shape == 2) {
        vec2 q = abs(p) - size + cornerRadius;
        value = inside(cornerRadius - length(max(q, 0.0)) - min(max(q.x, q.y), 0.0));
    } else if (shape == 3) {
        value = inside(shorter - abs(p.x));
    } else if (shape == 4) {
        value = inside(p.x);
    }
    return vec4(value);
}
)";
}

}  // namespace duzevuzuve
