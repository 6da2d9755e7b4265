#pragma once

#include "kestrom/graphics/MVPBasePainter.h"

namespace duzevuzuve {

// Paints a mask, white inside, from a picture of distances to the shape's outline: 16-bit grey,
// half scale on the outline, brighter inside.
class MaskShapeFromSDFPainter : public MVPBasePainter {
public:
    MaskShapeFromSDFPainter();

    // 0 to 1, from a sharp outline to one as soft as the distances reach.
    void setFeathering(float feathering);

protected:
    std::string getShaderVersion() const override { return "#version 300 es\n"; }
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderUVTransform() const override;
    std::string getShaderFilterColor() const override;

private:
    UniformSampler tex_ = 0;
    UniformFloat feathering_ = 0.f;
};

}  // namespace duzevuzuve
