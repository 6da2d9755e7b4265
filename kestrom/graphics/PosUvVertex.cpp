/*
 * Describes the layout of textured vertices and builds rectangles from them as loose triangles,
 * six vertices each, without an index buffer.
 */
#include "kestrom/graphics/PosUvVertex.h"

#include <utility>

namespace duzevuzuve {

// Position comes before texture coordinates, as in the struct; the five floats follow one another
// without gaps.
KGL::VertexFormat PosUvVertex::getVertexFormat() {
    KGL::VertexFormat format;
    format.AppendAttribute({"in_pos", KGL::Format::RGB32Float});
    format.AppendAttribute({"in_uv", KGL::Format::RG32Float});
    return format;
}

void addRectMesh(std::vector<PosUvVertex>& mesh, const LvRect& position, const LvRect& texture,
                 const TextureLayout& layout) {
    float uLeft = texture.left, uRight = texture.right;
    float vBottom = texture.bottom, vTop = texture.top;
    if (layout.mirrorTexture) std::swap(uLeft, uRight);
    if (layout.flipTexture) std::swap(vBottom, vTop);

    // Both rectangles go round from the bottom left corner, against the clock.
    const float corners[4][2] = {{position.left, position.bottom},
                                 {position.right, position.bottom},
                                 {position.right, position.top},
                                 {position.left, position.top}};
    const float textureCorners[4][2] = {
        {uLeft, vBottom}, {uRight, vBottom}, {uRight, vTop}, {uLeft, vTop}};

    // The corners 0, 1, 2 and 2, 3, 0 form two triangles that share a diagonal.
    for (int corner : {0, 1, 2, 2, 3, 0}) {
        int source = corner;
        if (layout.mirror) source ^= 1;
        if (layout.flip) source = 3 - source;
        // XOR with 1 swaps left and right, subtracting from 3 swaps bottom and top, and adding the
        // orientation moves on by whole corners. With orientation 1 alone, corner 0 takes texture
        // corner 1 and corner 3 wraps round to 0.
        const auto& uv = textureCorners[(layout.orientation + source) & 3];
        mesh.push_back({corners[corner][0], corners[corner][1], 0, uv[0], uv[1]});
    }
}

}  // namespace duzevuzuve
