/*
 * Fills in buffer descriptors: each public function takes the common fields from describe() and
 * adds what its kind of buffer needs, leaving the rest at their defaults.
 */
#include "kestrom/kgl/Buffer.h"

namespace KGL {

namespace {

BufferDescriptor describe(uint64_t size, uint64_t bindFlags, uint64_t cpuAccessFlags) {
    BufferDescriptor desc;
    desc.size = size;
    desc.bindFlags = bindFlags;
    desc.cpuAccessFlags = cpuAccessFlags;
    return desc;
}

}  // namespace

BufferDescriptor VertexBufferDesc(uint64_t size, const VertexFormat& vertexFormat,
                                  uint64_t cpuAccessFlags) {
    BufferDescriptor desc = describe(size, BindFlags::VertexBuffer, cpuAccessFlags);
    desc.vertexAttribs = vertexFormat.attributes;
    return desc;
}

BufferDescriptor IndexBufferDesc(uint64_t size, Format indexFormat, uint64_t cpuAccessFlags) {
    BufferDescriptor desc = describe(size, BindFlags::IndexBuffer, cpuAccessFlags);
    desc.format = indexFormat;
    return desc;
}

BufferDescriptor ConstantBufferDesc(uint64_t size, uint64_t cpuAccessFlags) {
    BufferDescriptor desc = describe(size, BindFlags::ConstantBuffer, cpuAccessFlags);
    desc.miscFlags = MiscFlags::DynamicUsage;
    return desc;
}

BufferDescriptor StorageBufferDesc(uint64_t size, StorageBufferType type, uint32_t stride,
                                   uint64_t cpuAccessFlags) {
    BufferDescriptor desc = describe(size, BindFlags::Storage, cpuAccessFlags);
    desc.stride = stride;
    // Relies on the order of StorageBufferType: the three kinds from TypedBuffer to
    // ByteAddressBuffer can also be bound as sampled resources. The RW kinds stay with Storage
    // alone.
    if (type >= StorageBufferType::TypedBuffer && type <= StorageBufferType::ByteAddressBuffer)
        desc.bindFlags |= BindFlags::Sampled;
    // Append and consume buffers are the last two values; a kind added after them would get a
    // counter too.
    if (type >= StorageBufferType::AppendStructuredBuffer) desc.miscFlags = MiscFlags::Counter;
    return desc;
}

}  // namespace KGL
