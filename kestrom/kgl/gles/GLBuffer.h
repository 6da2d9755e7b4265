/*
 * Declares the OpenGL buffer, which owns its buffer name and, for vertices, a vertex array, and
 * the buffer array that joins several of them for one draw.
 */
#pragma once

#include <GLES3/gl32.h>

#include <optional>

#include "kestrom/kgl/Buffer.h"
#include "kestrom/kgl/gles/GLVertexArrayObject.h"

namespace KGL {

class GLBuffer : public Buffer {
public:
    GLBuffer(RenderSystem* renderSystem, const BufferDescriptor& desc, const void* initialData);
    ~GLBuffer() override;

    void Write(uint64_t offset, const void* data, uint64_t size);
    // Repeats the 32-bit value from the offset on; a size that is no multiple of 4 cuts off the
    // last copy.
    void Fill(uint64_t offset, uint64_t size, uint32_t value);
    void CopyFrom(const GLBuffer& source, uint64_t readOffset, uint64_t writeOffset, uint64_t size);

    GLuint GetID() const { return id_; }
    uint64_t GetSize() const { return size_; }
    bool HasShortIndices() const { return shortIndices_; }
    const std::vector<VertexAttribute>& GetVertexAttribs() const { return vertexAttribs_; }
    // Null for buffers that hold no vertices.
    const GLVertexArrayObject* GetVertexArray() const {
        return vertexArray_ ? &*vertexArray_ : nullptr;
    }

private:
    GLBuffer(RenderSystem* renderSystem, const BufferDescriptor& desc);

    GLuint id_ = 0;
    uint64_t size_;
    bool shortIndices_;  // 16 bits each, else 32
    // Kept after construction because GLBufferArray reads them to build its combined array.
    std::vector<VertexAttribute> vertexAttribs_;
    std::optional<GLVertexArrayObject> vertexArray_;
};

// Vertex buffers whose attributes one vertex array combines.
class GLBufferArray : public BufferArray {
public:
    GLBufferArray(RenderSystem* renderSystem, std::span<Buffer* const> buffers);

    const GLVertexArrayObject* GetVertexArray() const {
        return vertexArray_ ? &*vertexArray_ : nullptr;
    }

private:
    // Empty unless the bind flags include vertex buffers.
    std::optional<GLVertexArrayObject> vertexArray_;
};

}  // namespace KGL
