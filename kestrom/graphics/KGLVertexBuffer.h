#pragma once

#include "kestrom/graphics/KGLOwned.h"
#include "kestrom/kgl/Buffer.h"

namespace duzevuzuve {

struct VertexBufferCreateInfo {
    KGL::VertexFormat vertexFormat;
    int vertexCount = 0;
    int vertexBytes = 0;
    KGL::Format indexFormat = KGL::Format::R16UInt;
    int indexCount = 0;
    int indexBytes = 0;  // 0: no index buffer
};

// A mesh on the GPU. Made empty by KGLGraphic::createVertexBuffer.
class KGLVertexBuffer : public VertexBufferCreateInfo {
public:
    void updateVertexBuffer(const void* data, int bytes);
    void updateIndexBuffer(const void* data, int bytes);

    // How many vertices, or indices where there are any, a draw goes through.
    int getVertexCount() const;

    uint32_t getUniqueID() const { return uniqueIDOf(vertexBuffer); }

    KGLOwned<KGL::Buffer> vertexBuffer;
    KGLOwned<KGL::Buffer> indexBuffer;
    int drawCount = 0;  // above 0: draw only so many
};

}  // namespace duzevuzuve
