/*
 * Declares a command buffer that stores its commands as bytes and hands them to another one in
 * Play. Begin empties the store, the commands after it append to it, and Play may then run any
 * number of times. Commands inherited without an override, such as End or the indirect draws,
 * leave no trace in the stream. The overrides that throw do so while recording, because playback
 * would be too late to tell which caller was at fault.
 */
#pragma once

#include <span>

#include "kestrom/kgl/gles/GLCommandBuffer.h"

namespace KGL {

// Remembers commands to be carried out by another command buffer, as often as wanted. The objects
// they name must outlive that.
class GLDeferredCommandBuffer : public GLCommandBuffer {
public:
    GLDeferredCommandBuffer(RenderSystem* renderSystem, uint64_t flags)
        : GLCommandBuffer(renderSystem), flags_(flags) {}

    // Being primary is the default: it takes the Secondary flag to make a buffer that ignores
    // Execute.
    bool IsPrimary() const { return !(flags_ & CommandBufferFlags::Secondary); }
    void Play() const;  // in the current context

    // Starts over, whatever was recorded before. Without this call, new commands are added behind
    // the old ones and a playback runs both. Clearing a vector keeps its memory, so recording
    // again needs fewer allocations.
    void Begin() override { stream_.clear(); }
    void Execute(CommandBuffer& secondary) override;

    void BeginRenderPass(RenderTarget& target, const RenderPass* renderPass,
                         uint32_t numClearValues, const ClearValue* clearValues) override;

    void SetClearColor(const Color<float, 4>& color) override;
    void SetClearDepth(float depth) override;
    void SetClearStencil(uint32_t stencil) override;
    void Clear(uint32_t clearFlags) override;
    void ClearAttachments(uint32_t numAttachments, const AttachmentClear* attachments) override;

    void SetViewports(uint32_t numViewports, const Viewport* viewports) override;
    void SetScissors(uint32_t numScissors, const Scissor* scissors) override;

    void SetPipelineState(PipelineState& pipelineState) override;
    void SetBlendFactor(const Color<float, 4>& color) override;
    void SetStencilReference(uint32_t reference, StencilFace face) override;
    void SetUniforms(int32_t location, UniformType type, uint32_t count, const void* data,
                     uint32_t dataSize) override;

    void SetVertexBuffer(Buffer& buffer) override;
    void SetVertexBufferArray(BufferArray& bufferArray) override;
    void SetIndexBuffer(Buffer& buffer) override;
    void SetIndexBuffer(Buffer& buffer, Format format, uint64_t offset) override;
    void SetResource(Resource& resource, uint32_t slot, uint64_t bindFlags,
                     uint64_t stageFlags) override;
    void ResetResourceSlots(ResourceType type, uint32_t firstSlot, uint32_t numSlots,
                            uint64_t bindFlags, uint64_t stageFlags) override;
    void SetResourceHeap(ResourceHeap& heap, uint32_t firstSet,
                         PipelineBindPoint bindPoint) override;

    void Draw(uint32_t numVertices, uint32_t firstVertex) override;
    // An overload declared in this class hides those of the same name in the base class when the
    // call is made on this type. Through a CommandBuffer reference they are all found, including
    // those that do nothing.
    void DrawIndexed(uint32_t numIndices, uint32_t firstIndex) override;
    void DrawInstanced(uint32_t numVertices, uint32_t firstVertex, uint32_t numInstances) override;
    void DrawIndexedInstanced(uint32_t numIndices, uint32_t numInstances,
                              uint32_t firstIndex) override;

    void UpdateBuffer(Buffer& buffer, uint64_t offset, const void* data,
                      uint16_t dataSize) override;
    void FillBuffer(Buffer& buffer, uint64_t offset, uint32_t value, uint64_t fillSize) override;
    void CopyBuffer(Buffer& dst, uint64_t dstOffset, Buffer& src, uint64_t srcOffset,
                    uint64_t size) override;
    void CopyBufferFromTexture(Buffer& dst, uint64_t dstOffset, Texture& src,
                               const TextureRegion& region, uint32_t rowStride,
                               uint32_t layerStride) override;
    void CopyTextureFromBuffer(Texture& dst, const TextureRegion& region, Buffer& src,
                               uint64_t srcOffset, uint32_t rowStride,
                               uint32_t layerStride) override;
    void CopyTexture(Texture& dst, const TextureLocation& dstLocation, Texture& src,
                     const TextureLocation& srcLocation, const Extent3D& extent) override;
    void GenerateMips(Texture& texture) override;
    void GenerateMips(Texture& texture, const TextureSubresource& subresource) override;

    void BeginQuery(QueryHeap& heap, uint32_t query) override;
    void EndQuery(QueryHeap& heap, uint32_t query) override;
    void BeginStreamOutput(uint32_t numBuffers, Buffer* const* buffers) override;
    void EndStreamOutput() override;

    void SetGraphicsAPIDependentState(const void* state, std::size_t stateSize) override;

    // Throw.
    void DrawInstanced(uint32_t, uint32_t, uint32_t, uint32_t) override;
    // This is the form with a first instance. The one with just a vertex offset isn't overridden
    // and does nothing.
    void DrawIndexedInstanced(uint32_t, uint32_t, uint32_t, int32_t, uint32_t) override;
    void Dispatch(uint32_t, uint32_t, uint32_t) override;
    void DispatchIndirect(Buffer&, uint64_t) override;
    void BeginRenderCondition(QueryHeap&, uint32_t, RenderConditionMode) override;

private:
    // The stream holds, for each command, this header, a closure, and the elements it reads.
    struct Header {
        // Knows the real types of the closure and the elements, which the stream itself doesn't
        // record.
        void (*play)(CommandBuffer& target, const std::byte* closure, const std::byte* elements);
        uint32_t closureSize;
        // Both sizes are in bytes and without padding, which Play adds back. Being 32 bits wide,
        // this one limits the elements of a command to less than 4 GiB.
        uint32_t elementsSize;
    };

    // The building block of Record, called three times for each command: header, closure,
    // elements.
    void Append(const void* data, std::size_t size);
    template <typename Command>
    void Record(Command command);
    // The command gets a pointer to its own copy of the elements.
    template <typename Element, typename Command>
    void Record(std::span<const Element> elements, Command command);

    uint64_t flags_;
    // The bytes of all commands in the order of recording, with every part padded. Its length is
    // thus a multiple of the strictest standard alignment, and the next header can be appended
    // directly.
    std::vector<std::byte> stream_;
};

}  // namespace KGL
