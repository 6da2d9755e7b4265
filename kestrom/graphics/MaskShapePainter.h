#pragma once

#include "kestrom/graphics/ByPassBasePainter.h"
#include "kestrom/graphics/MaskShapeAttribute.h"

namespace duzevuzuve {

// Paints a mask, white inside, of the shapes that a formula describes: circle, rectangle, mirror
// band and half plane. Any other shape is white everywhere.
class MaskShapePainter : public ByPassBasePainter {
public:
    MaskShapePainter();

    // scale is the size of a shape whose own scale is 1.
    void setMaskShapeAttribute(const MaskShapeAttribute& attribute, float scale);

    UniformFloat aspect = 1.f;  // of the target

protected:
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderFilterColor() const override;

private:
    int shape_ = 0;
    UniformFloat2 center_;
    UniformFloat2 size_{{0.5f, 0.5f}};
    UniformMatrix2 inverseRot_{Eigen::Matrix2f::Identity()};
    UniformFloat cornerRadius_ = 1.f;
    UniformFloat feathering_ = 0.f;
};

}  // namespace duzevuzuve
