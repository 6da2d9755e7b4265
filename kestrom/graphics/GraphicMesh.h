#pragma once

#include <utility>
#include <vector>

#include "kestrom/graphics/KGLGraphic.h"

namespace duzevuzuve {

// Makes the buffer on the calling thread's graphic unless it already has the right size, and
// fills it.
void uploadMesh(std::shared_ptr<KGLVertexBuffer>& buffer, const VertexBufferCreateInfo& info,
                const void* vertices, const void* indices);

// A list of triangles, with or without indices, and its copy on the GPU. The copy is made when it
// is first drawn.
template <class Vertex>
class GraphicMesh {
public:
    void updateVertices(std::vector<Vertex> vertices, std::vector<uint16_t> indices = {}) {
        vertices_ = std::move(vertices);
        indices_ = std::move(indices);
        if (buffer_) updateVertexBuffer();
    }

    KGLVertexBuffer* getVertexBuffer() {
        if (!buffer_) updateVertexBuffer();
        return buffer_.get();
    }

    void updateVertexBuffer() {
        uploadMesh(buffer_,
                   {.vertexFormat = Vertex::getVertexFormat(),
                    .vertexCount = int(vertices_.size()),
                    .vertexBytes = int(vertices_.size() * sizeof(Vertex)),
                    .indexCount = int(indices_.size()),
                    .indexBytes = int(indices_.size() * sizeof(uint16_t))},
                   vertices_.data(), indices_.data());
    }

    void destroyGpuResource() { buffer_ = nullptr; }

    const std::vector<Vertex>& getVertices() const { return vertices_; }

private:
    std::vector<Vertex> vertices_;
    std::vector<uint16_t> indices_;
    std::shared_ptr<KGLVertexBuffer> buffer_;
};

template <class Vertex>
using GraphicIndexMesh = GraphicMesh<Vertex>;

}  // namespace duzevuzuve
