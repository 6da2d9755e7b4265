/*
 * Runs one full-target pass whose shader is data. The constructor joins kHead to the row's own
 * code and registers the uniforms by address, so values set later still reach the shader. The
 * caller sets progress and seconds, then calls drawFrames(), which loads what pictures are still
 * lacking, lines them up after the frames and draws.
 */
#include "kestrom/effects/FrameProgram.h"

#include <algorithm>

#include "kestrom/graphics/ImageIO.h"

namespace duzevuzuve {
namespace {

constexpr char kHead[] = R"(
precision highp float;
varying vec2 uv;
uniform sampler2D tex0;
uniform sampler2D tex1;
uniform sampler2D tex2;
uniform sampler2D tex3;
uniform float progress;
uniform float seconds;
uniform vec2 resolution;

vec3 lookup(sampler2D picture, vec3 x, vec3 y) {
    return vec3(texture2D(picture, vec2(x.r, y.r)).r, texture2D(picture, vec2(x.g, y.g)).g,
                texture2D(picture, vec2(x.b, y.b)).b);
}
)";

}  // namespace

// Keeps a reference to the program, not a copy, so the row must outlive the painter.
FrameProgramPainter::FrameProgramPainter(const FrameProgram& program)
    : FullFramePainter(kHead + program.shader),
      program_(program),
      pictures_(program.pictures.size()) {
    for (int i = 0; i < 4; ++i) {
        uniforms_.addUniformValue("tex" + std::to_string(i), &textures_[i]);
    }
    uniforms_.addUniformValue("progress", &progress);
    uniforms_.addUniformValue("seconds", &seconds);
    uniforms_.addUniformValue("resolution", &resolution_);
}

bool FrameProgramPainter::loadPictures() {
    for (size_t i = 0; i < pictures_.size(); ++i) {
        // Pictures that have loaded are kept; one that is still null is asked for again at the
        // next draw.
        if (!pictures_[i]) pictures_[i] = loadFilterImageToTexture(program_.pictures[i], false);
    }
    return std::ranges::all_of(pictures_, [](const auto& picture) { return picture != nullptr; });
}

bool FrameProgramPainter::drawFrames(Graphic& graphic, std::vector<KGLTexture*> frames,
                                     KGLRenderTarget* target) {
    if (!loadPictures()) return false;
    // Values between the texels of a picture count, even if it has the target's size by chance.
    smooth = program_.readsAround;
    for (const auto& picture : pictures_) {
        smooth = smooth || picture->size == target->size;
        // Samplers follow this order: after two frames, the first picture is tex2, which leaves
        // room for two pictures in the four samplers.
        frames.push_back(picture.get());
    }
    resolution_ = Eigen::Vector2f(float(target->size.width), float(target->size.height));
    draw({.vertexBuffer = graphic.getStandardVertexBuffer(), .textures = std::move(frames)}, target,
         nullptr, 0);
    return true;
}

}  // namespace duzevuzuve
