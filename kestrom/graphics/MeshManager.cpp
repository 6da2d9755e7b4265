/*
 * Builds the quads for whole targets and for text, leaving the caching to findOrBuild, which runs
 * the lambdas just for a key it hasn't seen.
 */
#include "kestrom/graphics/MeshManager.h"

namespace duzevuzuve {

KGLVertexBuffer* PanelMeshManager::getVertexBuffer(const TextureLayout& layout) {
    return findOrBuild(layout, [&] {
        std::vector<PosUvVertex> mesh;
        addRectMesh(mesh, {-1, 1, -1, 1}, {0, 1, 0, 1}, layout);
        return mesh;
    });
}

void SubtitleMeshManager::addMeshRect(const LvRect& position, const LvRect& texture) {
    rects_.push_back({position, texture});
}

KGLVertexBuffer* SubtitleMeshManager::getVertexBuffer(bool flip, bool mirror) {
    return findOrBuild({flip, mirror}, [&] {
        std::vector<PosUvVertex> mesh;
        for (const auto& [position, texture] : rects_) {
            LvRect place = position;
            // The edges change sign but not places, so texture coordinates travel with them: left
            // 0.2 and right 0.6 become -0.2 and -0.6, which reverses the image.
            if (mirror) place = {-place.left, -place.right, place.bottom, place.top};
            if (flip) place = {place.left, place.right, -place.bottom, -place.top};
            addRectMesh(mesh, place, texture, {});
        }
        return mesh;
    });
}

}  // namespace duzevuzuve
