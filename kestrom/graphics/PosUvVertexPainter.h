#pragma once

#include "kestrom/graphics/KGLBasicDrawer.h"

namespace duzevuzuve {

// Base of what paints textured quads.
class PosUvVertexPainter : public KGLBasicDrawerWithUniforms {
public:
    KGL::VertexFormat getVertexFormat() const override;
};

// What is drawn, times source, plus what the target holds, times target.
KGLRenderState blendState(KGL::BlendOp source, KGL::BlendOp target);

// Hands the vertices on as they are; fragment programs read the varying "uv".
extern const char* const bypass_vertex_shader;

}  // namespace duzevuzuve
