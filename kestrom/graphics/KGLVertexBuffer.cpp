/*
 * Fills vertex and index buffers from their first byte and tells how many elements to draw.
 */
#include "kestrom/graphics/KGLVertexBuffer.h"

namespace duzevuzuve {

void KGLVertexBuffer::updateVertexBuffer(const void* data, int bytes) {
    vertexBuffer->GetRenderSystem()->WriteBuffer(*vertexBuffer, 0, data, bytes);
}

void KGLVertexBuffer::updateIndexBuffer(const void* data, int bytes) {
    indexBuffer->GetRenderSystem()->WriteBuffer(*indexBuffer, 0, data, bytes);
}

int KGLVertexBuffer::getVertexCount() const {
    // With 36 indices, a drawCount of 6 gives 6 and 0 gives 36.
    if (drawCount > 0) return drawCount;
    return indexBuffer ? indexCount : vertexCount;
}

}  // namespace duzevuzuve
