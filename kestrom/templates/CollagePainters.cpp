/*
 * Two painters for collages: one draws a clip into its slot, the other a line along the inside of
 * a shape's edge. Both run their shader over the target's uv and write colours already multiplied
 * by alpha, which is why they blend with One and InvSrcAlpha. SlotPainter needs setPlace() before
 * drawing, and again when the quad or the target's size changes.
 */
#include "kestrom/templates/CollagePainters.h"

#include <Eigen/Dense>
#include <cmath>

#include "kestrom/graphics/PosUvVertexPainter.h"

using namespace duzevuzuve;
using KGL::BlendOp;

namespace VAV {

SlotPainter::SlotPainter() : PosVertexPainter(false) {
    addSwitch("masked", &masked);
    // The names have to match the uniforms in the shader below.
    uniforms_.addUniformValue("picture", &picture_);
    uniforms_.addUniformValue("mask", &mask_);
    uniforms_.addUniformValue("turn", &turn_);
    uniforms_.addUniformValue("shift", &shift_);
    uniforms_.addUniformValue("pixel", &pixel_);
}

void SlotPainter::setPlace(const Eigen::Matrix4f& quad, KGL::Extent2D target) {
    // Both spaces reach from -1 to 1; a quad seen from its edge shows nothing.
    const Eigen::Matrix2f axes = quad.topLeftCorner<2, 2>();
    const Eigen::Vector2f center = quad.topRightCorner<2, 1>();
    // Without this, a flat quad would have no inverse; a shift of -9 puts every pixel far outside
    // the clip instead.
    const bool visible = std::abs(axes.determinant()) > 1e-9f;
    const Eigen::Matrix2f turn =
        visible ? Eigen::Matrix2f(axes.inverse()) : Eigen::Matrix2f::Zero();
    const Eigen::Vector2f half(0.5f, 0.5f);
    turn_ = turn;
    // Turns the quad's mapping round, from the target's uv to the clip's. A quad of half size 0.5
    // centred at x = 0.5 gives turn 2 and shift -1, so uv 0.5 to 1 shows the clip from 0 to 1.
    shift_ = visible ? Eigen::Vector2f(half - turn * (half + center / 2)) : Eigen::Vector2f(-9, -9);
    const Eigen::Vector2f pixel(1 / float(target.width), 1 / float(target.height));
    // How far the clip's uv moves within one target pixel; the shader fades edges over that
    // distance. The lower bound keeps it from dividing by 0.
    pixel_ = Eigen::Vector2f((turn.cwiseAbs() * pixel).cwiseMax(1e-6f));
}

ShaderProgramCreateInfo SlotPainter::getShaderProgramCreateInfo() {
    // Beyond the clip's edge the colour turns black but alpha stays 1, so a slot the clip doesn't
    // fill is black there. Only the mask makes it transparent.
    ShaderProgramCreateInfo info = describe(R"(
precision highp float;
uniform sampler2D picture;
uniform sampler2D mask;
uniform mat2 turn;
uniform vec2 shift;
uniform vec2 pixel;
varying vec2 uv;
void main() {
    vec2 at = turn * uv + shift;
    vec2 inside = min(at, 1.0 - at) / pixel + 0.5;
    float shown = clamp(min(inside.x, inside.y), 0.0, 1.0);
    gl_FragColor = vec4(texture2D(picture, clamp(at, 0.0, 1.0)).rgb * shown, 1.0);
    if (masked == 1) gl_FragColor *= texture2D(mask, uv).r;
}
)");
    info.extraRenderStates = {blendState(BlendOp::One, BlendOp::InvSrcAlpha)};
    return info;
}

HighlightPainter::HighlightPainter() : PosVertexPainter(false) {
    uniforms_.addUniformValue("shape", &shape_);
    uniforms_.addUniformValue("color", &color);
    uniforms_.addUniformValue("line_size", &lineSize);
}

ShaderProgramCreateInfo HighlightPainter::getShaderProgramCreateInfo() {
    // A pixel counts by how many of its eight neighbours are dark. Inside the shape edge is 0; at
    // a straight border three are dark, edge is 0.375 and the line is full. Points outside the
    // picture count as dark, so a shape that touches its border gets a line there too.
    ShaderProgramCreateInfo info = describe(R"(
precision highp float;
uniform sampler2D shape;
uniform vec4 color;
uniform vec2 line_size;
varying vec2 uv;
float shown(vec2 direction) {
    vec2 at = uv + direction * line_size;
    bool inside = all(greaterThanEqual(at, vec2(0.0))) && all(lessThanEqual(at, vec2(1.0)));
    return inside ? texture2D(shape, at).r : 0.0;
}
void main() {
    float around = shown(vec2(1.0, 0.0)) + shown(vec2(-1.0, 0.0)) + shown(vec2(0.0, 1.0)) +
                   shown(vec2(0.0, -1.0)) + shown(vec2(1.0, 1.0)) + shown(vec2(-1.0, 1.0)) +
                   shown(vec2(1.0, -1.0)) + shown(vec2(-1.0, -1.0));
    float edge = (1.0 - around * 0.125) * shown(vec2(0.0));
    gl_FragColor = vec4(color.rgb, 1.0) * color.a * smoothstep(0.1, 0.2, edge);
}
)");
    info.renderState = blendState(BlendOp::One, BlendOp::InvSrcAlpha);
    return info;
}

}  // namespace VAV
