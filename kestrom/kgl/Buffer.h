/*
 * Describes GPU buffers and declares the objects that stand for them. A descriptor starts with
 * everything zero, undefined or empty, and the functions below fill in what one kind of buffer
 * needs. The base classes of the buffers keep only the bind flags, so size, stride and format have
 * to be remembered by whoever needs them later.
 */
#pragma once

#include <vector>

#include "kestrom/kgl/Resource.h"
#include "kestrom/kgl/ResourceFlags.h"
#include "kestrom/kgl/VertexFormat.h"

namespace KGL {

struct BufferDescriptor {
    uint64_t size = 0;                  // bytes
    uint32_t stride = 0;                // bytes per element of a storage buffer
    Format format = Format::Undefined;  // of the indices
    uint64_t bindFlags = 0;
    uint64_t cpuAccessFlags = 0;
    uint64_t miscFlags = 0;
    std::vector<VertexAttribute> vertexAttribs;
};

// The order matters: StorageBufferDesc() picks flags by comparing ranges, so a new value has to
// join its group, be it read-only, RW, or append and consume.
enum class StorageBufferType : uint32_t {
    Undefined,
    TypedBuffer,
    StructuredBuffer,
    ByteAddressBuffer,
    RWTypedBuffer,
    RWStructuredBuffer,
    RWByteAddressBuffer,
    AppendStructuredBuffer,
    ConsumeStructuredBuffer,
};

BufferDescriptor VertexBufferDesc(uint64_t size, const VertexFormat& vertexFormat,
                                  uint64_t cpuAccessFlags = 0);
BufferDescriptor IndexBufferDesc(uint64_t size, Format indexFormat, uint64_t cpuAccessFlags = 0);
BufferDescriptor ConstantBufferDesc(uint64_t size, uint64_t cpuAccessFlags = 0);
BufferDescriptor StorageBufferDesc(uint64_t size, StorageBufferType type, uint32_t stride,
                                   uint64_t cpuAccessFlags = 0);

// Vertices, indices or shader constants in GPU memory.
class Buffer : public Numbered<Buffer, kBuffer, Resource> {
public:
    Buffer(RenderSystem* renderSystem, uint64_t bindFlags)
        : Numbered(renderSystem), bindFlags_(bindFlags) {}

    ResourceType GetResourceType() const override { return ResourceType::Buffer; }
    uint64_t GetBindFlags() const { return bindFlags_; }

private:
    uint64_t bindFlags_;
};

// Several buffers bound in one call, such as the vertex streams of one mesh.
class BufferArray : public Numbered<BufferArray, kRenderSystemChild> {
public:
    // Takes the flags but no buffers; holding those is left to the derived class.
    BufferArray(RenderSystem* renderSystem, uint64_t bindFlags)
        : Numbered(renderSystem), bindFlags_(bindFlags) {}

    uint64_t GetBindFlags() const { return bindFlags_; }

private:
    uint64_t bindFlags_;
};

}  // namespace KGL
