/*
 * Turns each command into a small closure stored in one byte stream, and later runs the closures
 * in order against an immediate command buffer. The overrides mostly do nothing but call Record,
 * which writes a header, the closure and a copy of any array the command reads. Play walks the
 * stream by the sizes in the headers. Arrays and plain values are copied while recording, but
 * buffers, textures, pipeline states and other objects are held by address and looked at only in
 * playback. Commands that OpenGL ES can't carry out throw while recording, not in playback.
 */
#include "kestrom/kgl/gles/GLDeferredCommandBuffer.h"

#include <type_traits>

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLImmediateCommandBuffer.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

namespace {

// Keeps everything in the stream aligned for any type.
constexpr std::size_t padded(std::size_t size) {
    // Rounds up to a multiple of the strictest standard alignment, which must be a power of two
    // for the mask to work. With an alignment of 16, 20 becomes (20 + 15) & ~15 = 32, while 0 and
    // 16 stay as they are.
    return (size + alignof(std::max_align_t) - 1) & ~(alignof(std::max_align_t) - 1);
}

}  // namespace

// Pads after the data, so the next piece starts aligned. Play has to step by the same padded
// sizes, or it would read headers from the wrong place. A size of 0 adds nothing, and data may
// then be null.
void GLDeferredCommandBuffer::Append(const void* data, std::size_t size) {
    const auto* bytes = static_cast<const std::byte*>(data);
    stream_.insert(stream_.end(), bytes, bytes + size);
    stream_.resize(padded(stream_.size()));
}

template <typename Element, typename Command>
void GLDeferredCommandBuffer::Record(std::span<const Element> elements, Command command) {
    // The stream moves these objects as raw bytes whenever the vector grows, and Begin drops them
    // without running destructors. A closure that captured a std::string or std::vector would
    // break on both counts, so it is refused at compile time.
    static_assert(std::is_trivially_copyable_v<Command> && std::is_trivially_copyable_v<Element>);
    // This lambda captures nothing, so it converts to a plain function pointer. It is where the
    // types survive: each combination of Command and Element gets its own function, which casts
    // the raw bytes back to what was stored.
    const Header header{[](CommandBuffer& target, const std::byte* closure, const std::byte* data) {
                            (*reinterpret_cast<const Command*>(closure))(
                                target, reinterpret_cast<const Element*>(data));
                        },
                        sizeof command, uint32_t(elements.size_bytes())};
    // The order header, closure, elements is what Play relies on to find the parts.
    Append(&header, sizeof header);
    Append(&command, sizeof command);
    Append(elements.data(), elements.size_bytes());
}

template <typename Command>
void GLDeferredCommandBuffer::Record(Command command) {
    // The wrapper swallows the elements pointer, so that commands without an array share the same
    // stream format. Their elements part has size 0.
    Record(std::span<const std::byte>(),
           [command](CommandBuffer& target, const std::byte*) { command(target); });
}

// Leaves the stream unchanged, so it can run again. Each run gets a new immediate buffer as its
// target. The commands receive pointers into the stream, so nothing may be recorded here while it
// plays, since growth could move the storage.
void GLDeferredCommandBuffer::Play() const {
    GLImmediateCommandBuffer target(GetRenderSystem());
    for (std::size_t position = 0; position < stream_.size();) {
        const auto& header = *reinterpret_cast<const Header*>(&stream_[position]);
        const std::byte* closure = &stream_[position] + padded(sizeof header);
        // With an alignment of 16 and a 16-byte header, a 4-byte closure and 20 bytes of elements
        // lie at offsets 16 and 32 from the header, and the next header follows at 64. For a
        // command without elements this pointer isn't null, but there is nothing to read behind
        // it.
        const std::byte* elements = closure + padded(header.closureSize);
        header.play(target, closure, elements);
        position +=
            padded(sizeof header) + padded(header.closureSize) + padded(header.elementsSize);
    }
}

// Stores just the address of the secondary buffer, whose contents aren't copied. It is handed to
// the target in playback and must still exist then. Within a secondary buffer the call records
// nothing, so nesting ends at one level.
void GLDeferredCommandBuffer::Execute(CommandBuffer& secondary) {
    if (IsPrimary()) Record([&secondary](CommandBuffer& to) { to.Execute(secondary); });
}

// The clear values are copied, but the render pass is kept as a pointer, as the target is by
// reference. Both must live until the last playback. A null renderPass is passed on as null.
void GLDeferredCommandBuffer::BeginRenderPass(RenderTarget& target, const RenderPass* renderPass,
                                              uint32_t numClearValues,
                                              const ClearValue* clearValues) {
    Record(std::span(clearValues, numClearValues),
           [=, &target](CommandBuffer& to, const auto* copy) {
               to.BeginRenderPass(target, renderPass, numClearValues, copy);
           });
}

void GLDeferredCommandBuffer::SetClearColor(const Color<float, 4>& color) {
    Record([color](CommandBuffer& to) { to.SetClearColor(color); });
}

void GLDeferredCommandBuffer::SetClearDepth(float depth) {
    Record([depth](CommandBuffer& to) { to.SetClearDepth(depth); });
}

void GLDeferredCommandBuffer::SetClearStencil(uint32_t stencil) {
    Record([stencil](CommandBuffer& to) { to.SetClearStencil(stencil); });
}

void GLDeferredCommandBuffer::Clear(uint32_t clearFlags) {
    Record([clearFlags](CommandBuffer& to) { to.Clear(clearFlags); });
}

void GLDeferredCommandBuffer::ClearAttachments(uint32_t numAttachments,
                                               const AttachmentClear* attachments) {
    // The count travels in the closure and the array in the elements, because the copy arrives as
    // a bare pointer. The caller's array may go away as soon as this returns.
    Record(std::span(attachments, numAttachments),
           [numAttachments](CommandBuffer& to, const auto* copy) {
               to.ClearAttachments(numAttachments, copy);
           });
}

void GLDeferredCommandBuffer::SetViewports(uint32_t numViewports, const Viewport* viewports) {
    Record(std::span(viewports, numViewports), [numViewports](CommandBuffer& to, const auto* copy) {
        to.SetViewports(numViewports, copy);
    });
}

void GLDeferredCommandBuffer::SetScissors(uint32_t numScissors, const Scissor* scissors) {
    Record(std::span(scissors, numScissors), [numScissors](CommandBuffer& to, const auto* copy) {
        to.SetScissors(numScissors, copy);
    });
}

// Later changes to the object itself show up in playback, because only its address is recorded.
void GLDeferredCommandBuffer::SetPipelineState(PipelineState& pipelineState) {
    Record([&pipelineState](CommandBuffer& to) { to.SetPipelineState(pipelineState); });
}

void GLDeferredCommandBuffer::SetBlendFactor(const Color<float, 4>& color) {
    Record([color](CommandBuffer& to) { to.SetBlendFactor(color); });
}

void GLDeferredCommandBuffer::SetStencilReference(uint32_t reference, StencilFace face) {
    Record([=](CommandBuffer& to) { to.SetStencilReference(reference, face); });
}

// The values are copied as bytes, dataSize of them, whatever type and count say. The padding of
// the stream leaves the copy aligned for any standard type, so it can be read as floats or
// integers.
void GLDeferredCommandBuffer::SetUniforms(int32_t location, UniformType type, uint32_t count,
                                          const void* data, uint32_t dataSize) {
    Record(std::span(static_cast<const std::byte*>(data), dataSize),
           [=](CommandBuffer& to, const auto* copy) {
               to.SetUniforms(location, type, count, copy, dataSize);
           });
}

void GLDeferredCommandBuffer::SetVertexBuffer(Buffer& buffer) {
    Record([&buffer](CommandBuffer& to) { to.SetVertexBuffer(buffer); });
}

void GLDeferredCommandBuffer::SetVertexBufferArray(BufferArray& bufferArray) {
    Record([&bufferArray](CommandBuffer& to) { to.SetVertexBufferArray(bufferArray); });
}

void GLDeferredCommandBuffer::SetIndexBuffer(Buffer& buffer) {
    Record([&buffer](CommandBuffer& to) { to.SetIndexBuffer(buffer); });
}

// The default capture would copy the buffer object itself, which is why it is named as a reference
// here and in the commands below. Format and offset are taken by value.
void GLDeferredCommandBuffer::SetIndexBuffer(Buffer& buffer, Format format, uint64_t offset) {
    Record([=, &buffer](CommandBuffer& to) { to.SetIndexBuffer(buffer, format, offset); });
}

void GLDeferredCommandBuffer::SetResource(Resource& resource, uint32_t slot, uint64_t bindFlags,
                                          uint64_t stageFlags) {
    Record([=, &resource](CommandBuffer& to) {
        to.SetResource(resource, slot, bindFlags, stageFlags);
    });
}

void GLDeferredCommandBuffer::ResetResourceSlots(ResourceType type, uint32_t firstSlot,
                                                 uint32_t numSlots, uint64_t bindFlags,
                                                 uint64_t stageFlags) {
    Record([=](CommandBuffer& to) {
        to.ResetResourceSlots(type, firstSlot, numSlots, bindFlags, stageFlags);
    });
}

void GLDeferredCommandBuffer::SetResourceHeap(ResourceHeap& heap, uint32_t firstSet,
                                              PipelineBindPoint bindPoint) {
    Record([=, &heap](CommandBuffer& to) { to.SetResourceHeap(heap, firstSet, bindPoint); });
}

void GLDeferredCommandBuffer::Draw(uint32_t numVertices, uint32_t firstVertex) {
    Record([=](CommandBuffer& to) { to.Draw(numVertices, firstVertex); });
}

void GLDeferredCommandBuffer::DrawIndexed(uint32_t numIndices, uint32_t firstIndex) {
    Record([=](CommandBuffer& to) { to.DrawIndexed(numIndices, firstIndex); });
}

void GLDeferredCommandBuffer::DrawInstanced(uint32_t numVertices, uint32_t firstVertex,
                                            uint32_t numInstances) {
    Record([=](CommandBuffer& to) { to.DrawInstanced(numVertices, firstVertex, numInstances); });
}

// Throws during recording, so the stack still shows who asked for a first instance. Nothing has
// been added to the stream by then.
void GLDeferredCommandBuffer::DrawInstanced(uint32_t, uint32_t, uint32_t, uint32_t) {
    ErrUnsupportedGLProc("glDrawArraysInstancedBaseInstance");
}

void GLDeferredCommandBuffer::DrawIndexedInstanced(uint32_t numIndices, uint32_t numInstances,
                                                   uint32_t firstIndex) {
    Record(
        [=](CommandBuffer& to) { to.DrawIndexedInstanced(numIndices, numInstances, firstIndex); });
}

void GLDeferredCommandBuffer::DrawIndexedInstanced(uint32_t, uint32_t, uint32_t, int32_t,
                                                   uint32_t) {
    ErrUnsupportedGLProc("glDrawElementsInstancedBaseVertexBaseInstance");
}

void GLDeferredCommandBuffer::Dispatch(uint32_t, uint32_t, uint32_t) {
    ErrUnsupportedGLProc("glDispatchCompute");
}

void GLDeferredCommandBuffer::DispatchIndirect(Buffer&, uint64_t) {
    ErrUnsupportedGLProc("glDispatchComputeIndirect");
}

// Takes a snapshot of the data, so the caller may reuse its memory at once. The buffer itself
// changes only in playback, and again with each further one. The 16-bit size limits one update to
// 65535 bytes.
void GLDeferredCommandBuffer::UpdateBuffer(Buffer& buffer, uint64_t offset, const void* data,
                                           uint16_t dataSize) {
    Record(std::span(static_cast<const std::byte*>(data), dataSize),
           [=, &buffer](CommandBuffer& to, const auto* copy) {
               to.UpdateBuffer(buffer, offset, copy, dataSize);
           });
}

void GLDeferredCommandBuffer::FillBuffer(Buffer& buffer, uint64_t offset, uint32_t value,
                                         uint64_t fillSize) {
    Record([=, &buffer](CommandBuffer& to) { to.FillBuffer(buffer, offset, value, fillSize); });
}

void GLDeferredCommandBuffer::CopyBuffer(Buffer& dst, uint64_t dstOffset, Buffer& src,
                                         uint64_t srcOffset, uint64_t size) {
    Record([=, &dst, &src](CommandBuffer& to) {
        to.CopyBuffer(dst, dstOffset, src, srcOffset, size);
    });
}

void GLDeferredCommandBuffer::CopyBufferFromTexture(Buffer& dst, uint64_t dstOffset, Texture& src,
                                                    const TextureRegion& region, uint32_t rowStride,
                                                    uint32_t layerStride) {
    // Capturing a reference parameter by value copies what it refers to, so region is stored whole
    // and the caller's may be a temporary. The same holds for the locations and the extent in
    // CopyTexture.
    Record([=, &dst, &src](CommandBuffer& to) {
        to.CopyBufferFromTexture(dst, dstOffset, src, region, rowStride, layerStride);
    });
}

void GLDeferredCommandBuffer::CopyTextureFromBuffer(Texture& dst, const TextureRegion& region,
                                                    Buffer& src, uint64_t srcOffset,
                                                    uint32_t rowStride, uint32_t layerStride) {
    Record([=, &dst, &src](CommandBuffer& to) {
        to.CopyTextureFromBuffer(dst, region, src, srcOffset, rowStride, layerStride);
    });
}

void GLDeferredCommandBuffer::CopyTexture(Texture& dst, const TextureLocation& dstLocation,
                                          Texture& src, const TextureLocation& srcLocation,
                                          const Extent3D& extent) {
    Record([=, &dst, &src](CommandBuffer& to) {
        to.CopyTexture(dst, dstLocation, src, srcLocation, extent);
    });
}

void GLDeferredCommandBuffer::GenerateMips(Texture& texture) {
    Record([&texture](CommandBuffer& to) { to.GenerateMips(texture); });
}

void GLDeferredCommandBuffer::GenerateMips(Texture& texture,
                                           const TextureSubresource& subresource) {
    Record([&texture, subresource](CommandBuffer& to) { to.GenerateMips(texture, subresource); });
}

void GLDeferredCommandBuffer::BeginQuery(QueryHeap& heap, uint32_t query) {
    Record([&heap, query](CommandBuffer& to) { to.BeginQuery(heap, query); });
}

void GLDeferredCommandBuffer::EndQuery(QueryHeap& heap, uint32_t query) {
    Record([&heap, query](CommandBuffer& to) { to.EndQuery(heap, query); });
}

// A condition can't be expressed here, so it is refused before anything that depends on it gets
// recorded.
void GLDeferredCommandBuffer::BeginRenderCondition(QueryHeap&, uint32_t, RenderConditionMode) {
    GLTypes::ThrowMapFailed("RenderConditionMode");
}

// Copies the array of pointers, not the buffers they point to, so the array may be temporary but
// the buffers may not.
void GLDeferredCommandBuffer::BeginStreamOutput(uint32_t numBuffers, Buffer* const* buffers) {
    Record(std::span(buffers, numBuffers), [numBuffers](CommandBuffer& to, const auto* copy) {
        to.BeginStreamOutput(numBuffers, copy);
    });
}

void GLDeferredCommandBuffer::EndStreamOutput() {
    Record([](CommandBuffer& to) { to.EndStreamOutput(); });
}

// The state is an opaque run of bytes copied as it stands. Pointers inside it are not followed, so
// what they point to has to last until playback.
void GLDeferredCommandBuffer::SetGraphicsAPIDependentState(const void* state,
                                                           std::size_t stateSize) {
    Record(std::span(static_cast<const std::byte*>(state), stateSize),
           [stateSize](CommandBuffer& to, const auto* copy) {
               to.SetGraphicsAPIDependentState(copy, stateSize);
           });
}

}  // namespace KGL
