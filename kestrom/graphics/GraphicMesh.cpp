/*
 * Gives a mesh a GPU buffer of the right size and copies the vertices, and the indices if there
 * are some, into it.
 */
#include "kestrom/graphics/GraphicMesh.h"

namespace duzevuzuve {

void uploadMesh(std::shared_ptr<KGLVertexBuffer>& buffer, const VertexBufferCreateInfo& info,
                const void* vertices, const void* indices) {
    // Equal byte sizes keep the old buffer.
    if (!buffer || buffer->vertexBytes != info.vertexBytes ||
        buffer->indexBytes != info.indexBytes) {
        buffer = KGLGraphic::getThreadLocalGraphic()->createVertexBuffer(info);
    }
    buffer->updateVertexBuffer(vertices, info.vertexBytes);
    if (info.indexBytes > 0) buffer->updateIndexBuffer(indices, info.indexBytes);
}

}  // namespace duzevuzuve
