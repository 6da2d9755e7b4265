#include "kestrom/graphics/MeshManager.h"

namespace duzevuzuve {

KGLVertexBuffer* PanelMeshManager::getVertexBuffer(VideoOrientation orientation, bool flag1,
                                                   bool flag2, bool flag3, bool flag4) {
    const int key = getMeshUID(orientation, flag1, flag2, flag3, flag4);
    return MeshManager::getVertexBuffer(key, [&] {
        std::vector<PosUvVertex> mesh;
        addRectMesh(mesh, {-width_ / 2, width_ / 2, -height_ / 2, height_ / 2}, {0, 1, 0, 1},
                    orientation, flag1, flag2, flag3, flag4);
        return mesh;
    });
}

void SubtitleMeshManager::addMeshRect(const LvRect& position, const LvRect& texture, bool flip) {
    rects_.push_back({position, texture, flip});
}

KGLVertexBuffer* SubtitleMeshManager::getVertexBuffer(bool flipAll, bool mirrorX) {
    return MeshManager::getVertexBuffer(2 * flipAll + mirrorX, [&] {
        std::vector<PosUvVertex> mesh;
        for (const auto& [position, texture, flip] : rects_) {
            LvRect place = position;
            if (mirrorX) place = {-place.left, -place.right, place.bottom, place.top};
            addRectMesh(mesh, place, texture, kOrientation0, false, false, flipAll != flip, false);
        }
        return mesh;
    });
}

}  // namespace duzevuzuve
