#pragma once

#include "kestrom/graphics/ByPassBasePainter.h"

namespace duzevuzuve {

// Paints the first texture where the second, a mask, is bright.
class MaskingBlendPainter : public ByPassBasePainter {
public:
    MaskingBlendPainter();

    int getGsoIndex(PipelineBlendState blend) const override {
        return blend == PipelineBlendState::over ? 1 : 0;
    }

    int hollow_out = 0;  // 1: where the mask is dark instead

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;
    std::string getShaderFilterColor() const override;

private:
    UniformSampler tex_ = 0;
    UniformSampler mask_ = 1;
};

}  // namespace duzevuzuve
