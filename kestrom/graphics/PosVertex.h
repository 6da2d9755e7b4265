#pragma once

#include "kestrom/kgl/VertexFormat.h"

namespace duzevuzuve {

// Points of a mesh without texture coordinates: "in_pos".
struct Pos3DVertex {
    float x, y, z;

    static KGL::VertexFormat getVertexFormat();
};

struct Pos2DVertex {
    float x, y;

    static KGL::VertexFormat getVertexFormat();
};

}  // namespace duzevuzuve
