#pragma once

#include "kestrom/graphics/MVPBasePainter.h"

namespace duzevuzuve {

// Blends a texture with the picture under it in one of the modes that photo editors know.
class PIPBlendModePainter : public MVPBasePainter {
public:
    // framebufferFetch: shaders can read what they draw over. Else each draw copies the target.
    explicit PIPBlendModePainter(bool framebufferFetch);

    void resetUniforms() override;

    // 0 normal, 1 multiply, 2 soft light, 3 overlay, 4 hard light, 5 screen, 6 darken, 7 lighten,
    // 8 colour dodge, 9 colour burn, 10 linear burn.
    int blendType = 0;
    UniformFloat alpha = 1.f;
    int texPremultied = 0;  // 1: the texture's colours are multiplied by alpha

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;
    std::string getShaderFilterColor() const override;
    KGLTexture* getUnderlay(KGLRenderTarget* target) override;

private:
    const bool framebufferFetch_;
    UniformSampler tex_ = 0;
    UniformSampler under_ = 1;
    UniformFloat2 underTexel_;  // its size in texture coordinates
    std::shared_ptr<KGLRenderTarget> copy_;
};

}  // namespace duzevuzuve
