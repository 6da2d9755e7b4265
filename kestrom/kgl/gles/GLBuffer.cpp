/*
 * Creates, fills and copies OpenGL buffers, and builds vertex arrays over those that hold
 * vertices. Operations first bind through the state manager and then act on the copy targets. A
 * buffer has a vertex array for its own attributes, while GLBufferArray combines the attributes of
 * several buffers into another.
 */
#include "kestrom/kgl/gles/GLBuffer.h"

#include <stdexcept>

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLStateManager.h"

namespace KGL {

// Contents go through the copy targets, which no draw reads: an index buffer bound to be written
// would become that of the bound vertex array.

GLBuffer::GLBuffer(RenderSystem* renderSystem, const BufferDescriptor& desc)
    : Buffer(renderSystem, desc.bindFlags),
      size_(desc.size),
      shortIndices_(desc.format == Format::R16UInt),
      vertexAttribs_(desc.vertexAttribs) {
    // Makes just the name; the public constructor allocates the storage.
    KGL_CHECK(glGenBuffers(1, &id_));
}

// Delegates, so that the buffer is deleted when the attributes are refused.
GLBuffer::GLBuffer(RenderSystem* renderSystem, const BufferDescriptor& desc,
                   const void* initialData)
    : GLBuffer(renderSystem, desc) {
    const GLenum usage =
        desc.miscFlags & MiscFlags::DynamicUsage ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW;
    GLStateManager::Get()->BindBuffer(GLBufferTarget::CopyWrite, id_);
    // Null data allocates storage with undefined contents.
    KGL_CHECK(glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(size_), initialData, usage));
    if (desc.bindFlags & BindFlags::VertexBuffer)
        vertexArray_.emplace().AddBuffer(id_, vertexAttribs_);
}

GLBuffer::~GLBuffer() {
    GLStateManager::DeleteBuffer(id_);
}

void GLBuffer::Write(uint64_t offset, const void* data, uint64_t size) {
    GLStateManager::Get()->BindBuffer(GLBufferTarget::CopyWrite, id_);
    KGL_CHECK(glBufferSubData(GL_COPY_WRITE_BUFFER, GLintptr(offset), GLsizeiptr(size), data));
}

void GLBuffer::Fill(uint64_t offset, uint64_t size, uint32_t value) {
    // Rounded up to whole words, so that the write never reads past the vector: 6 bytes take 2
    // words, of which the last 2 bytes go unused.
    const std::vector<uint32_t> words((size + 3) / 4, value);
    Write(offset, words.data(), size);
}

void GLBuffer::CopyFrom(const GLBuffer& source, uint64_t readOffset, uint64_t writeOffset,
                        uint64_t size) {
    GLStateManager& manager = *GLStateManager::Get();
    manager.BindBuffer(GLBufferTarget::CopyRead, source.id_);
    manager.BindBuffer(GLBufferTarget::CopyWrite, id_);
    // Within one buffer, OpenGL rejects ranges that overlap.
    KGL_CHECK(glCopyBufferSubData(GL_COPY_READ_BUFFER, GL_COPY_WRITE_BUFFER, GLintptr(readOffset),
                                  GLintptr(writeOffset), GLsizeiptr(size)));
}

// The span must not be empty, as the first buffer supplies the bind flags for the array.
GLBufferArray::GLBufferArray(RenderSystem* renderSystem, std::span<Buffer* const> buffers)
    : BufferArray(renderSystem, buffers.front()->GetBindFlags()) {
    if (!(GetBindFlags() & BindFlags::VertexBuffer)) return;
    vertexArray_.emplace();
    for (const Buffer* buffer : buffers) {
        // One buffer without the flag refuses the whole array, since its attributes could not be
        // combined with the rest.
        if (!(buffer->GetBindFlags() & BindFlags::VertexBuffer))
            throw std::invalid_argument(
                "cannot build vertex array with buffer that was not created with the "
                "'KGL::BindFlags::VertexBuffer' flag");
        // The cast is unchecked, so the buffers must come from this backend.
        const auto& vertices = static_cast<const GLBuffer&>(*buffer);
        vertexArray_->AddBuffer(vertices.GetID(), vertices.GetVertexAttribs());
    }
}

}  // namespace KGL
