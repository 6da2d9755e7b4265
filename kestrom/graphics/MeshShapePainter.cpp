/*
 * Draws meshes that carry positions alone. The base supplies the vertex program and derives uv
 * from the position; the subclass adds a single colour and, if asked, blending.
 */
#include "kestrom/graphics/MeshShapePainter.h"

#include "kestrom/graphics/PosUvVertexPainter.h"
#include "kestrom/graphics/PosVertex.h"

namespace duzevuzuve {

PosVertexPainter::PosVertexPainter(bool flat) : flat_(flat) {
    uniforms_.addUniformValue("offset", &offset);
}

KGL::VertexFormat PosVertexPainter::getVertexFormat() const {
    return flat_ ? Pos2DVertex::getVertexFormat() : Pos3DVertex::getVertexFormat();
}

// uv is taken after the offset, so it follows the place on the target, not the mesh: x from -1 to
// 1 becomes 0 to 1.
ShaderProgramCreateInfo PosVertexPainter::describe(const char* fragmentShader) const {
    // An attribute of two floats reads as (x, y, 0).
    return {.vertexShader = R"(
precision highp float;
attribute vec3 in_pos;
uniform vec3 offset;
varying vec2 uv;
void main() {
    gl_Position = vec4(in_pos + offset, 1.0);
    uv = (gl_Position.xy + 1.0) * 0.5;
}
)",
            .fragmentShader = fragmentShader,
            .vertexFormat = getVertexFormat()};
}

MeshShapePainter::MeshShapePainter(bool flat, bool blend) : PosVertexPainter(flat), blend_(blend) {
    uniforms_.addUniformValue("color", &color);
    resetUniforms();
}

void MeshShapePainter::resetUniforms() {
    color = Eigen::Vector4f(0, 0, 0, 1);
    offset = Eigen::Vector3f(0, 0, 0);
}

ShaderProgramCreateInfo MeshShapePainter::getShaderProgramCreateInfo() {
    ShaderProgramCreateInfo info = describe(R"(
precision mediump float;
uniform vec4 color;
void main() { gl_FragColor = multiplied(color); }
)");
    // Blended, a hole of (0, 0, 0, 0) would change nothing, as the target keeps its full weight of
    // 1 - 0. Cutting holes needs blend to be false.
    if (blend_) info.renderState = blendState(KGL::BlendOp::One, KGL::BlendOp::InvSrcAlpha);
    return info;
}

}  // namespace duzevuzuve
