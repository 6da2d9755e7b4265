#pragma once

#include "kestrom/graphics/ByPassBasePainter.h"

namespace duzevuzuve {

// Paints one round-cornered bar that is filled up to a place, over what the target holds. Positions
// go from -1 to 1 across the viewport, y up.
class SegmentProgressPainter : public ByPassBasePainter {
public:
    SegmentProgressPainter();

    UniformFloat2 center{{0.f, 0.f}};
    UniformFloat2 size{{1.f, 1.f}};  // from the center to the edges
    UniformFloat progress = 0.f;     // 0 to 1
    UniformFloat4 fillColor{{1.f, 1.f, 1.f, 1.f}};
    UniformFloat4 bgColor{{0.f, 0.f, 0.f, 0.f}};
    UniformFloat cornerRadius = 0.3f;  // 1: half of the height
    UniformFloat aspect = 1.f;         // of the viewport
    UniformFloat pixel = 0.01f;        // the height of one

protected:
    std::string getShaderPrecision() const override { return "highp"; }
    std::string getShaderFilterColor() const override;
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;
};

}  // namespace duzevuzuve
