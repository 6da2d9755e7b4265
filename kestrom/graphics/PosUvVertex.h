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

// Appends the two triangles of one textured rectangle. Before the turn, flag1 flips the texture
// upside down and flag2 left to right; after it, flag3 flips upside down and flag4 left to right.
void addRectMesh(std::vector<PosUvVertex>& mesh, const LvRect& position, const LvRect& texture,
                 VideoOrientation orientation, bool flag1, bool flag2, bool flag3, bool flag4);

// Tells those combinations apart: 1 to 244.
int getMeshUID(VideoOrientation orientation, bool flag1, bool flag2, bool flag3, bool flag4);

}  // namespace duzevuzuve
