/*
 * Writes two kinds of template content: a scene that draws the pictures of given slots as upright
 * stripes, composed with SceneWriter, and a JSON description of one text. Both functions return
 * the path they were given, so a call can stand where a path is wanted.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "tests/support/FileContent.h"
#include "tests/support/SceneWriter.h"

// Writes the files of template folders.

// The slots side by side, from left to right. The template's first number makes them darker.
inline std::string writeSlotScene(const std::string& path, const std::vector<int>& slots) {
    SceneWriter scene(25);
    const auto shader = scene.addShader(
        "#version 300 es\n"
        "layout(location = 0) in vec3 position; layout(location = 4) in vec2 texCoord; out vec2 uv;"
        "void main() { uv = texCoord; gl_Position = vec4(position, 1); }",
        "#version 300 es\n"
        "precision highp float; in vec2 uv; uniform sampler2D picture; uniform mat4 "
        "userParamsAdjust; out vec4 color;"
        "void main() { color = texture(picture, uv) * (1.0 - userParamsAdjust[0][0]); }",
        {});
    SceneFrame frame;
    for (size_t i = 0; i < slots.size(); ++i) {
        // The borders between stripes, from -1 to 1: for two slots they are -1, 0 and 1.
        // Neighbours compute their common border alike, so no gap opens between them.
        const auto edge = [&](size_t k) { return float(k) * 2 / float(slots.size()) - 1; };
        const float left = edge(i), right = edge(i + 1);
        const auto stripe = scene.addMesh(
            {{left, -1, 0, 0, 0}, {right, -1, 0, 1, 0}, {right, 1, 0, 1, 1}, {left, 1, 0, 0, 1}},
            {0, 1, 2, 0, 2, 3});
        // Shader and picture are set before the mesh that is to be drawn with them.
        frame.changeShader(shader).imageSlot(slots[i], "picture").drawMesh(stripe);
    }
    scene.addFrame(frame);
    return scene.write(path);
}

// White letters on a canvas of 400 x 200 pixels, and what else the template says.
inline std::string writeSlotText(const std::string& path, const std::string& text,
                                 const std::string& more = "") {
    // The text goes in unescaped, so it must hold no quotes or backslashes. What is in `more`
    // follows the closed list directly and has to begin with a comma.
    std::ofstream(path) << R"({"composite_width": 400, "composite_height": 200, "frame_width": 200,
        "frame_height": 100, "attrs": [{"text": ")"
                        << text << R"(", "font_size": 120, "apply_fill": true, "bold": 1,
        "fill_color": [255, 255, 255], "stroke_color": [255, 0, 0], "stroke_width": 4.5}])"
                        << more << "}";
    return path;
}
