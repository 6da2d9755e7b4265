#include "kestrom/graphics/PosUvVertex.h"

#include <array>

namespace duzevuzuve {

KGL::VertexFormat PosUvVertex::getVertexFormat() {
    KGL::VertexFormat format;
    format.AppendAttribute({"in_pos", KGL::Format::RGB32Float});
    format.AppendAttribute({"in_uv", KGL::Format::RG32Float});
    return format;
}

void addRectMesh(std::vector<PosUvVertex>& mesh, const LvRect& position, const LvRect& texture,
                 VideoOrientation orientation, bool flag1, bool flag2, bool flag3, bool flag4) {
    const float uLeft = flag2 ? texture.right : texture.left;
    const float uRight = flag2 ? texture.left : texture.right;
    const float vBottom = flag1 ? texture.top : texture.bottom;
    const float vTop = flag1 ? texture.bottom : texture.top;

    // Both rectangles go round from the bottom left corner, against the clock.
    const float corners[4][2] = {{position.left, position.bottom},
                                 {position.right, position.bottom},
                                 {position.right, position.top},
                                 {position.left, position.top}};
    const float textureCorners[4][2] = {
        {uLeft, vBottom}, {uRight, vBottom}, {uRight, vTop}, {uLeft, vTop}};

    for (int corner : {0, 1, 2, 2, 3, 0}) {
        int source = corner;
        if (flag4) source ^= 1;
        if (flag3) source = 3 - source;
        const auto& uv = textureCorners[(orientation + source) & 3];
        mesh.push_back({corners[corner][0], corners[corner][1], 0, uv[0], uv[1]});
    }
}

int getMeshUID(VideoOrientation orientation, bool flag1, bool flag2, bool flag3, bool flag4) {
    return orientation + 1 + 16 * flag1 + 32 * flag2 + 64 * flag3 + 128 * flag4;
}

}  // namespace duzevuzuve
