#pragma once

#include <map>
#include <memory>
#include <vector>

#include "kestrom/graphics/GraphicMesh.h"
#include "kestrom/graphics/PosUvVertex.h"

namespace duzevuzuve {

// Meshes that are built once for each key.
class MeshManager {
public:
    void destroyGpuResource() { meshes_.clear(); }

protected:
    template <class Build>
    KGLVertexBuffer* getVertexBuffer(int key, Build&& build) {
        auto [entry, added] = meshes_.try_emplace(key);
        if (added) entry->second.updateVertices(build());
        return entry->second.getVertexBuffer();
    }

private:
    std::map<int, GraphicMesh<PosUvVertex>> meshes_;
};

// The quad that fills a target, in every orientation.
class PanelMeshManager : public MeshManager {
public:
    explicit PanelMeshManager(float width = 2, float height = 2) : width_(width), height_(height) {}

    // The flags are those of addRectMesh().
    KGLVertexBuffer* getVertexBuffer(VideoOrientation orientation, bool flag1, bool flag2,
                                     bool flag3, bool flag4);
    KGLVertexBuffer* getVertexBuffer(bool flag3, bool flag4) {
        return getVertexBuffer(kOrientation0, false, false, flag3, flag4);
    }

private:
    float width_;
    float height_;
};

// Strips of text: many rectangles in one mesh. Rectangles added after a first draw need a new
// manager.
class SubtitleMeshManager : public MeshManager {
public:
    void addMeshRect(const LvRect& position, const LvRect& texture, bool flip);
    KGLVertexBuffer* getVertexBuffer(bool flipAll, bool mirrorX);

private:
    struct SubtitleMeshRect {
        LvRect position;
        LvRect texture;
        bool flip;
    };

    std::vector<SubtitleMeshRect> rects_;
};

}  // namespace duzevuzuve
