#pragma once

#include "kestrom/graphics/MeshShapePainter.h"

namespace VAV {

using namespace duzevuzuve;

// Paints the part of a placed picture that lies on a mesh; where the mesh reaches beyond the
// picture, black.
class SlotPainter : public PosVertexPainter {
public:
    SlotPainter();

    // Where the picture's quad lies on a target of that size.
    void setPlace(const Eigen::Matrix4f& quad, KGL::Extent2D target);

    // Then a second texture, which covers the target, says by its red how much is seen.
    int masked = 0;

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;

private:
    UniformSampler picture_ = 0;
    UniformSampler mask_ = 1;
    // From the place on the target to that on the picture, both from 0 to 1, and what a pixel of
    // the target is there.
    UniformMatrix2 turn_;
    UniformFloat2 shift_;
    UniformFloat2 pixel_;
};

// Paints a line along the inner edge of what a texture, which covers the target, shows in red.
class HighlightPainter : public PosVertexPainter {
public:
    HighlightPainter();

    UniformFloat4 color;
    UniformFloat2 lineSize;  // of a target from 0 to 1

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;

private:
    UniformSampler shape_ = 0;
};

}  // namespace VAV
