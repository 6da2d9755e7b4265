#pragma once

#include "kestrom/graphics/MVPBasePainter.h"

namespace duzevuzuve {

// Blends a texture with the picture under it in one of the modes that photo editors know. Needs a
// GPU whose shaders can read the framebuffer.
class PIPBlendModePainter : public MVPBasePainter {
public:
    PIPBlendModePainter();

    void resetUniforms() override;

    // 0 normal, 1 multiply, 2 soft light, 3 overlay, 4 hard light, 5 screen, 6 darken, 7 lighten,
    // 8 colour dodge, 9 colour burn, 10 linear burn.
    int blendType = 0;
    UniformFloat alpha = 1.f;
    int texPremultied = 0;  // 1: the texture's colours are multiplied by alpha

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;
    std::string getShaderFilterColor() const override;

private:
    UniformSampler tex_ = 0;
};

}  // namespace duzevuzuve
