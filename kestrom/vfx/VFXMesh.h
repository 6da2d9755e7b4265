#pragma once

#include <array>
#include <vector>

#include "kestrom/core/UniqueIdHelper.h"

namespace Vlm {

// Triangles. Every vertex holds its attributes in the order of their locations in the program.
struct VFXMesh : KGL::UniqueIdHelper<VFXMesh> {
    static constexpr int kPosition = 0, kTexCoord = 4;  // locations

    std::array<uint8_t, 8> attributes{};  // floats of each; 0: absent
    std::vector<float> vertices;
    uint32_t vertexCount = 0;
    std::vector<uint32_t> indices;  // all below vertexCount

    uint32_t floatsPerVertex() const;
};

// A square around the origin with texture coordinates from 0 to 1.
VFXMesh makeRectangle(float side);

}  // namespace Vlm
