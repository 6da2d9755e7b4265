/*
 * Lets calling code draw, compute and copy without knowing the graphics API: a back end derives
 * from the abstract command buffer and implements its pure virtual calls. Pipeline, buffers,
 * resources and clear values are set by calls of their own, while the draw calls carry little more
 * than counts and offsets, so the order of calls matters. Render passes, queries, render
 * conditions, stream output and debug groups are opened and closed in pairs. The non-virtual calls
 * are short forms that pass one element to the array version.
 */
#pragma once

#include "kestrom/kgl/PipelineDescriptor.h"
#include "kestrom/kgl/PipelineState.h"
#include "kestrom/kgl/QueryHeap.h"
#include "kestrom/kgl/RenderTarget.h"
#include "kestrom/kgl/ResourceHeap.h"

namespace KGL {

// The values are single bits that can be combined, so a new flag takes the next free power of two.
struct CommandBufferFlags {
    enum : uint64_t {
        Secondary = 0x1,    // recorded to be executed by another command buffer
        MultiSubmit = 0x2,  // recorded once, submitted many times
    };
};

struct CommandBufferDescriptor {
    uint64_t flags = 0;  // 0: commands take effect at once
};

struct AttachmentClear {
    uint32_t flags = 0;  // ClearFlags
    uint32_t colorAttachment = 0;
    ClearValue clearValue;
};

enum class PipelineBindPoint : uint32_t { Undefined, Graphics, Compute };
enum class RenderConditionMode : uint32_t { Wait, NoWait };

// Everything that draws. Use it on the thread whose render context is current.
class CommandBuffer : public Numbered<CommandBuffer, kCommandBuffer> {
public:
    // All 64 bits are set, a size that no buffer can have, so it is free to stand for the whole
    // buffer.
    static constexpr uint64_t kWholeSize = ~uint64_t{0};

    using Numbered::Numbered;

    virtual void Begin() = 0;
    virtual void End() = 0;
    // The argument is a buffer made with CommandBufferFlags::Secondary.
    virtual void Execute(CommandBuffer& secondary) = 0;

    // Drawing into a target happens between these two. Clear values go to the colour attachments
    // in order, the next one to depth and stencil; the values set below stand in for missing ones.
    virtual void BeginRenderPass(RenderTarget& target, const RenderPass* renderPass = nullptr,
                                 uint32_t numClearValues = 0,
                                 const ClearValue* clearValues = nullptr) = 0;
    virtual void EndRenderPass() = 0;

    virtual void SetClearColor(const Color<float, 4>& color) = 0;
    virtual void SetClearDepth(float depth) = 0;
    virtual void SetClearStencil(uint32_t stencil) = 0;
    virtual void Clear(uint32_t clearFlags) = 0;
    // Each entry brings its own flags, attachment and value, whereas Clear() is given flags alone
    // and depends on the values set before.
    virtual void ClearAttachments(uint32_t numAttachments, const AttachmentClear* attachments) = 0;

    // Passes the address of its argument, which may be a temporary, so an implementation that
    // records has to copy the viewport before it returns.
    void SetViewport(const Viewport& viewport) { SetViewports(1, &viewport); }
    virtual void SetViewports(uint32_t numViewports, const Viewport* viewports) = 0;
    void SetScissor(const Scissor& scissor) { SetScissors(1, &scissor); }
    virtual void SetScissors(uint32_t numScissors, const Scissor* scissors) = 0;

    // Comes before the uniforms, as their locations belong to the program of this state.
    virtual void SetPipelineState(PipelineState& pipelineState) = 0;
    virtual void SetBlendFactor(const Color<float, 4>& color) = 0;
    virtual void SetStencilReference(uint32_t reference,
                                     StencilFace face = StencilFace::FrontAndBack) = 0;
    // Of the program in the pipeline state set last. The size is in bytes.
    void SetUniform(int32_t location, UniformType type, const void* data, uint32_t dataSize) {
        // Four floats, for example, go as a count of 1 and a dataSize of 16.
        SetUniforms(location, type, 1, data, dataSize);
    }
    virtual void SetUniforms(int32_t location, UniformType type, uint32_t count, const void* data,
                             uint32_t dataSize) = 0;

    virtual void SetVertexBuffer(Buffer& buffer) = 0;
    virtual void SetVertexBufferArray(BufferArray& bufferArray) = 0;
    virtual void SetIndexBuffer(Buffer& buffer) = 0;
    // Names the index format in the call, where the form above has only the buffer to go by.
    virtual void SetIndexBuffer(Buffer& buffer, Format format, uint64_t offset = 0) = 0;
    // Default arguments of virtual calls come from the type the call is made through: an override
    // with another default changes nothing for callers that hold a CommandBuffer.
    virtual void SetResource(Resource& resource, uint32_t slot, uint64_t bindFlags,
                             uint64_t stageFlags = StageFlags::AllStages) = 0;
    virtual void ResetResourceSlots(ResourceType type, uint32_t firstSlot, uint32_t numSlots,
                                    uint64_t bindFlags,
                                    uint64_t stageFlags = StageFlags::AllStages) = 0;
    virtual void SetResourceHeap(ResourceHeap& heap, uint32_t firstSet = 0,
                                 PipelineBindPoint bindPoint = PipelineBindPoint::Undefined) = 0;

    virtual void Draw(uint32_t numVertices, uint32_t firstVertex) = 0;
    virtual void DrawIndexed(uint32_t numIndices, uint32_t firstIndex) = 0;
    // vertexOffset is signed, unlike the other numbers, so it can move indices down as well as up.
    virtual void DrawIndexed(uint32_t numIndices, uint32_t firstIndex, int32_t vertexOffset) = 0;
    virtual void DrawInstanced(uint32_t numVertices, uint32_t firstVertex,
                               uint32_t numInstances) = 0;
    virtual void DrawInstanced(uint32_t numVertices, uint32_t firstVertex, uint32_t numInstances,
                               uint32_t firstInstance) = 0;
    virtual void DrawIndexedInstanced(uint32_t numIndices, uint32_t numInstances,
                                      uint32_t firstIndex) = 0;
    virtual void DrawIndexedInstanced(uint32_t numIndices, uint32_t numInstances,
                                      uint32_t firstIndex, int32_t vertexOffset) = 0;
    virtual void DrawIndexedInstanced(uint32_t numIndices, uint32_t numInstances,
                                      uint32_t firstIndex, int32_t vertexOffset,
                                      uint32_t firstInstance) = 0;
    // The counts are read from the buffer at offset instead of being passed in the call.
    virtual void DrawIndirect(Buffer& buffer, uint64_t offset) = 0;
    // Reads several records that lie stride bytes apart: with offset 64 and stride 16 the third
    // begins at 96.
    virtual void DrawIndirect(Buffer& buffer, uint64_t offset, uint32_t numCommands,
                              uint32_t stride) = 0;
    virtual void DrawIndexedIndirect(Buffer& buffer, uint64_t offset) = 0;
    virtual void DrawIndexedIndirect(Buffer& buffer, uint64_t offset, uint32_t numCommands,
                                     uint32_t stride) = 0;
    virtual void Dispatch(uint32_t groupsX, uint32_t groupsY, uint32_t groupsZ) = 0;
    virtual void DispatchIndirect(Buffer& buffer, uint64_t offset) = 0;

    // dataSize has 16 bits, so one call carries at most 65535 bytes, and a larger number is cut
    // down in the conversion: 100000 arrives as 34464. Longer data has to go in several calls with
    // rising offsets.
    virtual void UpdateBuffer(Buffer& buffer, uint64_t offset, const void* data,
                              uint16_t dataSize) = 0;
    virtual void FillBuffer(Buffer& buffer, uint64_t offset, uint32_t value,
                            uint64_t fillSize = kWholeSize) = 0;
    virtual void CopyBuffer(Buffer& dst, uint64_t dstOffset, Buffer& src, uint64_t srcOffset,
                            uint64_t size) = 0;
    // Strides are in texels; 0 means tightly packed.
    virtual void CopyBufferFromTexture(Buffer& dst, uint64_t dstOffset, Texture& src,
                                       const TextureRegion& region, uint32_t rowStride = 0,
                                       uint32_t layerStride = 0) = 0;
    virtual void CopyTextureFromBuffer(Texture& dst, const TextureRegion& region, Buffer& src,
                                       uint64_t srcOffset, uint32_t rowStride = 0,
                                       uint32_t layerStride = 0) = 0;
    virtual void CopyTexture(Texture& dst, const TextureLocation& dstLocation, Texture& src,
                             const TextureLocation& srcLocation, const Extent3D& extent) = 0;
    virtual void GenerateMips(Texture& texture) = 0;
    virtual void GenerateMips(Texture& texture, const TextureSubresource& subresource) = 0;

    // The query is an index within the heap; EndQuery() has to be given the same pair.
    virtual void BeginQuery(QueryHeap& heap, uint32_t query) = 0;
    virtual void EndQuery(QueryHeap& heap, uint32_t query) = 0;
    virtual void BeginRenderCondition(QueryHeap& heap, uint32_t query,
                                      RenderConditionMode mode) = 0;
    virtual void EndRenderCondition() = 0;
    // Takes an array of numBuffers pointers; the array itself can't be changed through it.
    virtual void BeginStreamOutput(uint32_t numBuffers, Buffer* const* buffers) = 0;
    virtual void EndStreamOutput() = 0;

    // Groups can nest, so each push needs a pop of its own.
    virtual void PushDebugGroup(const char* name) = 0;
    virtual void PopDebugGroup() = 0;
    // A record that only the back end in use understands.
    virtual void SetGraphicsAPIDependentState(const void* state, std::size_t stateSize) = 0;
};

}  // namespace KGL
