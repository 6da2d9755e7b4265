#pragma once

#include "kestrom/graphics/ByPassBasePainter.h"

namespace duzevuzuve {

// Rounds the corners of the picture in a viewport: paints over everything outside a rounded
// rectangle that fills it.
class RoundRectBorderPainter : public ByPassBasePainter {
public:
    RoundRectBorderPainter();

    UniformFloat cornerRadius = 1.F;  // 1: half of the shorter side
    UniformFloat feathering = 0.F;
    UniformFloat aspect = 1.F;  // width / height
    UniformFloat4 bgColor{Eigen::Vector4f(0, 0, 0, 1)};

protected:
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderFilterColor() const override;
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;
};

}  // namespace duzevuzuve
