/*
 * Provides shader programs and a one-second scene for tests that draw. partyScene() first adds
 * meshes, textures, shaders and a clip to the writer, which returns an id for each, and then
 * builds 25 frames of commands that refer to those ids. Everything in a frame follows from its
 * index alone, so the scene is the same on each call. A change to it also changes the pictures
 * that are compared with a stored reference.
 */
#pragma once

#include <cmath>

#include "tests/support/SceneWriter.h"

// Programs as scenes bring them. Particles multiply the vertex by their matrix, texts their
// matrices by the vertex.
constexpr char kSquareVertex[] =
    "#version 300 es\n"
    "layout(location = 0) in vec3 position; layout(location = 4) in vec2 texCoord;"
    "out vec2 uv;"
    "void main() { uv = texCoord; gl_Position = vec4(position, 1); }";
// With the vertex on the left, GLSL applies the transpose of the matrix: a shift is read from its
// last row, where kTextVertex reads it from the last column.
constexpr char kObjectVertex[] =
    "#version 300 es\n"
    "layout(location = 0) in vec3 position; layout(location = 4) in vec2 texCoord;"
    "uniform mat4 hlslcc_mtx4x4unity_ObjectToWorld; out vec2 uv;"
    "void main() { uv = texCoord;"
    "  gl_Position = vec4(position, 1) * hlslcc_mtx4x4unity_ObjectToWorld; }";
// The matrix next to the vertex acts first, so an animation moves a character in its own units,
// before the other two matrices place it.
constexpr char kTextVertex[] =
    "#version 300 es\n"
    "layout(location = 0) in vec3 position; layout(location = 4) in vec2 texCoord;"
    "uniform mat4 matrix, glyphMatrix, animationMatrix; out vec2 uv;"
    "void main() { uv = texCoord;"
    "  gl_Position = matrix * glyphMatrix * animationMatrix * vec4(position, 1); }";
constexpr char kPictureFragment[] =
    "#version 300 es\n"
    "precision mediump float; in vec2 uv; uniform sampler2D _MainTex; uniform vec4 _Color;"
    "out vec4 color; void main() { color = texture(_MainTex, uv) * _Color; }";

// One second: a wall of two canvases, one within the other, that a triangle turns in; sparks that
// fly off in a circle; and a text that jumps in, character by character.
inline SceneWriter partyScene() {
    constexpr int kFrames = 25;
    SceneWriter scene(kFrames);
    const auto square = scene.addSquare();
    const auto triangle = scene.addMesh(
        {{0, 0.8f, 0, 0, 0}, {-0.7f, -0.4f, 0, 0, 0}, {0.7f, -0.4f, 0, 0, 0}}, {0, 1, 2});
    const auto white = scene.addTexture(1, 1, 2, "\xff\xff\xff\xff");
    std::string spark;
    for (int i = 0; i < 8 * 8; ++i) {
        const float radius = std::hypot(i % 8 - 3.5f, i / 8 - 3.5f);
        spark.append(4, char(std::max(0.f, 255 - radius * 64)));
    }
    const auto glow = scene.addTexture(8, 8, 2, spark);
    // Of two by two tiles, the lowest row first.
    const auto tiles =
        scene.addTexture(2, 2, 0, std::string("\x40\0\0\0\x40\0\0\0\x40\x40\x40\0", 12), 0, 1);

    // The order matters: changeShader takes its values in the order of this list, the texture
    // before the colour and, for the object shader, the matrix last.
    const std::vector<std::pair<const char*, SceneWriter::Type>> looks = {
        {"_MainTex", SceneWriter::Texture2D}, {"_Color", SceneWriter::Color}};
    const auto cover = scene.addShader(kSquareVertex, kPictureFragment, looks);
    const auto object = scene.addShader(
        kObjectVertex, kPictureFragment,
        {looks[0], looks[1], {"hlslcc_mtx4x4unity_ObjectToWorld", SceneWriter::Matrix4x4}});
    const auto letter = scene.addShader(kTextVertex, kPictureFragment, {looks[1]});

    std::vector<Eigen::Matrix4f> jump(10, Eigen::Matrix4f::Identity());
    // The shift upwards falls along a cosine in steps of 10 degrees: 3 at first, 1.5 at i = 6 and
    // 0 at i = 9, where the character rests.
    for (int i = 0; i < 10; ++i) jump[i](1, 3) = 3 * std::cos(i * float(M_PI) / 18);
    const auto clip = scene.addClip(0.5f, jump);

    const Eigen::Vector4f one = Eigen::Vector4f::Ones();
    for (int i = 0; i < kFrames; ++i) {
        // Dividing by the number of frames leaves the last one a step short of the full turn, so
        // it doesn't repeat the first.
        const float angle = 2 * float(M_PI) * i / kFrames, c = std::cos(angle), s = std::sin(angle);
        Eigen::Matrix4f turned = Eigen::Matrix4f::Identity();
        turned.topLeftCorner<2, 2>() << c, -s, s, c;
        // The unequal factors make up for the 4:3 target: 0.15 of 80 pixels and 0.2 of 60 are both
        // 12.
        Eigen::Matrix4f small = Eigen::Vector4f(0.15f, 0.2f, 1, 1).asDiagonal();
        small(1, 3) = -0.7f;

        std::vector<SceneFrame::Particle> sparks;
        for (int k = 0; k < 12; ++k) {
            // Twelve directions, 30 degrees apart. The distance grows from 3 / 25 = 0.12 to 27 /
            // 25 = 1.08, just past the edge, while colour and alpha fade to 0.52.
            const float direction = k * float(M_PI) / 6, distance = float(i + 3) / kFrames;
            sparks.push_back({{distance * std::cos(direction), distance * std::sin(direction), 0},
                              0,
                              0.3f,
                              Eigen::Vector4f(1, k / 12.f, 0, 1) * (1 - 0.5f * i / kFrames)});
        }
        SceneFrame frame;
        // Canvas 2 is filled and ended while canvas 1 is still open, then drawn into it. Each
        // canvasSlot comes after the changeShader that sets _MainTex to an ordinary texture, and
        // takes its place. The half-transparent canvas 1 goes over the tiles, so they must be
        // drawn before it.
        frame.beginCanvas(1, 80, 60, {0.1f, 0.1f, 0.3f, 0.5f})
            .beginCanvas(2, 60, 60, {0, 0, 0, 0})
            .changeShader(object, white, Eigen::Vector4f(0, 0.8f, 0.4f, 1), turned)
            .drawMesh(triangle)
            .endCanvas()
            .changeShader(cover, white, one)
            .canvasSlot(2, "_MainTex")
            .drawMesh(square)
            .endCanvas()
            .changeShader(cover, tiles, one)
            .drawMesh(square)
            .canvasSlot(1, "_MainTex")
            .drawMesh(square)
            .changeShader(object, glow, one, turned)
            .drawParticles(sparks)
            .changeShader(letter, one)
            .drawText({.shader = letter, .second = small, .overlap = 0.5f, .clips = {clip}});
        scene.addFrame(frame);
    }
    return scene;
}
