/*
 * Supplies what painters of textured quads share: the vertex format, a blend state and a vertex
 * program that passes positions through untransformed.
 */
#include "kestrom/graphics/PosUvVertexPainter.h"

#include "kestrom/graphics/PosUvVertex.h"

namespace duzevuzuve {

KGL::VertexFormat PosUvVertexPainter::getVertexFormat() const {
    return PosUvVertex::getVertexFormat();
}

KGLRenderState blendState(KGL::BlendOp source, KGL::BlendOp target) {
    KGLRenderState state;
    state.blend.blendEnabled = true;
    state.blend.srcColor = source;
    state.blend.dstColor = target;
    // Over an opaque picture the result is opaque whatever is drawn.
    state.blend.srcAlpha = KGL::BlendOp::One;
    // The alpha factors stay the same whatever colour factors the caller picks: 0.25 drawn over
    // 0.5 gives 0.25 + 0.5 * 0.75 = 0.625.
    state.blend.dstAlpha = KGL::BlendOp::InvSrcAlpha;
    return state;
}

const char* const bypass_vertex_shader = R"(
precision mediump float;
attribute vec3 in_pos;
attribute vec2 in_uv;
varying vec2 uv;
void main() {
    gl_Position = vec4(in_pos, 1.0);
    uv = in_uv;
}
)";

}  // namespace duzevuzuve
