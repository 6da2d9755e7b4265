#pragma once

#include <vector>

#include "kestrom/core/VideoOrientation.h"
#include "kestrom/kgl/VertexFormat.h"

namespace duzevuzuve {

// A point of a textured mesh.
struct PosUvVertex {
    float x, y, z;
    float u, v;

    static KGL::VertexFormat getVertexFormat();  // "in_pos", "in_uv"
};

struct LvRect {
    float left, right, bottom, top;
};

// How a texture is laid onto a rectangle: flipped upside down or mirrored left to right as it is,
// then turned, then flipped or mirrored once more.
struct TextureLayout {
    VideoOrientation orientation = kOrientation0;
    bool flipTexture = false;
    bool mirrorTexture = false;
    bool flip = false;
    bool mirror = false;

    auto operator<=>(const TextureLayout&) const = default;
};

// Appends the two triangles of one textured rectangle.
void addRectMesh(std::vector<PosUvVertex>& mesh, const LvRect& position, const LvRect& texture,
                 const TextureLayout& layout);

}  // namespace duzevuzuve
