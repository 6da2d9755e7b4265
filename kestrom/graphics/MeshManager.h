#pragma once

#include <map>
#include <utility>
#include <vector>

#include "kestrom/graphics/GraphicMesh.h"
#include "kestrom/graphics/PosUvVertex.h"

namespace duzevuzuve {

// Meshes that are built once for each key.
template <class Key>
class MeshManager {
public:
    void destroyGpuResource() { meshes_.clear(); }

protected:
    template <class Build>
    KGLVertexBuffer* findOrBuild(const Key& key, Build&& build) {
        auto [entry, added] = meshes_.try_emplace(key);
        if (added) entry->second.updateVertices(build());
        return entry->second.getVertexBuffer();
    }

private:
    std::map<Key, GraphicMesh<PosUvVertex>> meshes_;
};

// The quad that fills a target.
class PanelMeshManager : public MeshManager<TextureLayout> {
public:
    KGLVertexBuffer* getVertexBuffer(const TextureLayout& layout);
};

// Strips of text: many rectangles in one mesh. Rectangles added after a first draw need a new
// manager.
class SubtitleMeshManager : public MeshManager<std::pair<bool, bool>> {
public:
    void addMeshRect(const LvRect& position, const LvRect& texture);
    // Upside down or mirrored around the middle of the text.
    KGLVertexBuffer* getVertexBuffer(bool flip, bool mirror);

private:
    struct SubtitleMeshRect {
        LvRect position;
        LvRect texture;
    };

    std::vector<SubtitleMeshRect> rects_;
};

}  // namespace duzevuzuve
