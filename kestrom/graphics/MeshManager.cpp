#include "kestrom/graphics/MeshManager.h"

namespace duzevuzuve {

KGLVertexBuffer* PanelMeshManager::getVertexBuffer(const TextureLayout& layout) {
    return findOrBuild(layout, [&] {
        std::vector<PosUvVertex> mesh;
        addRectMesh(mesh, {-1, 1, -1, 1}, {0, 1, 0, 1}, layout);
        return mesh;
    });
}

void SubtitleMeshManager::addMeshRect(const LvRect& position, const LvRect& texture, bool flip) {
    rects_.push_back({position, texture, flip});
}

KGLVertexBuffer* SubtitleMeshManager::getVertexBuffer(bool flipAll, bool mirrorX) {
    return findOrBuild({flipAll, mirrorX}, [&] {
        std::vector<PosUvVertex> mesh;
        for (const auto& [position, texture, flip] : rects_) {
            LvRect place = position;
            if (mirrorX) place = {-place.left, -place.right, place.bottom, place.top};
            addRectMesh(mesh, place, texture, {.flip = flipAll != flip});
        }
        return mesh;
    });
}

}  // namespace duzevuzuve
