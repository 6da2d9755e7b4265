/*
 * Counts the floats of a vertex and builds a textured square out of two triangles.
 */
#include "kestrom/vfx/VFXMesh.h"

#include <numeric>

namespace Vlm {

uint32_t VFXMesh::floatsPerVertex() const {
    return std::accumulate(attributes.begin(), attributes.end(), 0U);
}

VFXMesh makeRectangle(float side) {
    const float h = side / 2;
    VFXMesh mesh;
    mesh.attributes[VFXMesh::kPosition] = 3;
    mesh.attributes[VFXMesh::kTexCoord] = 2;
    // For each corner x, y, z, then u, v: the five floats announced by the attributes.
    mesh.vertices = {-h, -h, 0, 0, 0, h, -h, 0, 1, 0, h, h, 0, 1, 1, -h, h, 0, 0, 1};
    mesh.vertexCount = 4;
    mesh.indices = {0, 1, 2, 0, 2, 3};
    return mesh;
}

}  // namespace Vlm
