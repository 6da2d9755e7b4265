#pragma once

#include "kestrom/graphics/KGLBasicDrawer.h"

namespace duzevuzuve {

// Base of what paints meshes without texture coordinates, in normalised device coordinates.
class PosVertexPainter : public KGLBasicDrawerWithUniforms {
public:
    // flat: the mesh is made of Pos2DVertex, else of Pos3DVertex.
    explicit PosVertexPainter(bool flat);
    KGL::VertexFormat getVertexFormat() const override;

    UniformFloat3 offset;

protected:
    // The fragment program reads "uv", the place on the target from 0 to 1.
    ShaderProgramCreateInfo describe(const char* fragmentShader) const;

private:
    const bool flat_;
};

// Fills a mesh with one colour.
class MeshShapePainter : public PosVertexPainter {
public:
    MeshShapePainter(bool flat, bool blend);

    void resetUniforms();
    // A hole is fully transparent, anything else opaque white.
    void setHole(bool hole) { color = Eigen::Vector4f::Constant(hole ? 0.f : 1.f).eval(); }

    UniformFloat4 color;

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override;

private:
    const bool blend_;
};

}  // namespace duzevuzuve
