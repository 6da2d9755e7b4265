#include "kestrom/templates/MaterialPainter.h"

#include "kestrom/graphics/Graphic.h"

using namespace duzevuzuve;
using KGL::BlendOp;

namespace Engine1 {

MaterialPainter::MaterialPainter() {
    addSwitch("kind", &kind_);
    uniforms_.addUniformValue("place", &place_);
    uniforms_.addUniformValue("texture_place", &uv_);
    uniforms_.addUniformValue("mask_place", &maskUv_);
    uniforms_.addUniformValue("color", &color_);
    uniforms_.addUniformValue("tex", &texture_);
    uniforms_.addUniformValue("mask", &mask_);
}

void MaterialPainter::draw(const Material& material, const Eigen::Matrix4f& camera,
                           const RenderObject::Shown& shown, KGLVertexBuffer* mesh,
                           std::vector<KGLTexture*> textures, KGLRenderTarget* target) {
    kind_ = material.kind;
    place_ = (camera * shown.model).eval();
    uv_ = shown.place;
    maskUv_ = shown.maskPlace;
    color_ = shown.color;
    const int blend = kind_ == kAdd ? 1 : kind_ == kMultiply ? 2 : 0;
    KGLBasicDrawer::draw({.vertexBuffer = mesh, .textures = std::move(textures)}, target, nullptr,
                         blend);
}

ShaderProgramCreateInfo MaterialPainter::getShaderProgramCreateInfo() {
    // Multiplying leaves the frame's alpha as it is.
    KGLRenderState multiply = blendState(BlendOp::DstColor, BlendOp::Zero);
    multiply.blend.srcAlpha = BlendOp::Zero;
    multiply.blend.dstAlpha = BlendOp::One;
    return {.vertexShader = R"(
precision highp float;
attribute vec3 in_pos;
attribute vec2 in_uv;
uniform mat4 place;
uniform vec4 texture_place;
varying vec2 mesh_uv;
varying vec2 texture_uv;
varying vec2 frame_uv;
void main() {
    gl_Position = place * vec4(in_pos, 1.0);
    mesh_uv = in_uv;
    texture_uv = in_uv * texture_place.zw + texture_place.xy;
    frame_uv = (gl_Position.xy + 1.0) * 0.5;
}
)",
            // A matte cuts a picture that fills the frame, a mask one that lies on the mesh.
            .fragmentShader = R"(
precision highp float;
uniform sampler2D tex;
uniform sampler2D mask;
uniform vec4 mask_place;
uniform vec4 color;
varying vec2 mesh_uv;
varying vec2 texture_uv;
varying vec2 frame_uv;
void main() {
    vec4 shown = vec4(1.0);
    if (kind != 4) shown = texture2D(tex, kind == 5 ? frame_uv : texture_uv);
    shown *= vec4(color.rgb * color.a, color.a);
    if (kind == 1 || kind == 5) {
        vec2 uv = kind == 5 ? texture_uv : mesh_uv;
        shown *= texture2D(mask, uv * mask_place.zw + mask_place.xy).r;
    }
    gl_FragColor = shown;
}
)",
            .vertexFormat = getVertexFormat(),
            .renderState = blendState(BlendOp::One, BlendOp::InvSrcAlpha),
            .extraRenderStates = {blendState(BlendOp::One, BlendOp::One), multiply}};
}

}  // namespace Engine1
