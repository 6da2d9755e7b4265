#pragma once

#include <string>

#include "kestrom/graphics/PosUvVertexPainter.h"

namespace duzevuzuve {

// One pass over the whole target. Subclasses say what colour belongs to a point.
class ByPassBasePainter : public PosUvVertexPainter {
protected:
    virtual std::string getShaderPrecision() const { return "mediump"; }
    // Declares its uniforms and defines "vec4 filterColor(vec2 tuv)".
    virtual std::string getShaderFilterColor() const = 0;

    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;
};

}  // namespace duzevuzuve
