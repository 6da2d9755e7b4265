/*
 * Turns each command into OpenGL work at the moment it is given. Bindings and fixed state go
 * through GLStateManager, draws and transform feedback call OpenGL directly, and copies, fills and
 * queries are handed to the buffer, texture or heap concerned. Between calls the object remembers
 * what later calls need as arguments: the modes from SetPipelineState, the index layout from the
 * index buffer setters, and the clear values for BeginRenderPass. So a graphics pipeline, and for
 * indexed draws an index buffer too, has to be set before drawing.
 */
#include "kestrom/kgl/gles/GLImmediateCommandBuffer.h"

#include <algorithm>
#include <stdexcept>

#include "kestrom/kgl/gles/GLBuffer.h"
#include "kestrom/kgl/gles/GLDeferredCommandBuffer.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLPipelineState.h"
#include "kestrom/kgl/gles/GLQueryHeap.h"
#include "kestrom/kgl/gles/GLRenderPass.h"
#include "kestrom/kgl/gles/GLResourceHeap.h"
#include "kestrom/kgl/gles/GLTexture.h"
#include "kestrom/kgl/gles/GLTypes.h"
#include "kestrom/kgl/gles/GLUniform.h"

namespace KGL {

namespace {

// Asked for at each use instead of being kept, so a command goes to whichever manager Get returns
// at that moment.
GLStateManager& stateManager() {
    return *GLStateManager::Get();
}
GLBuffer& glBuffer(Buffer& buffer) {
    return static_cast<GLBuffer&>(buffer);
}
GLTexture& glTexture(Texture& texture) {
    return static_cast<GLTexture&>(texture);
}

// Both setting and resetting a texture slot come through here before they touch a binding, so a
// refusal leaves the slots as they were.
void refuseStorageImages(uint64_t bindFlags) {
    if (bindFlags & BindFlags::Storage)
        throw std::runtime_error("renderer does not support storage images");
}

}  // namespace

void GLImmediateCommandBuffer::Execute(CommandBuffer& secondary) {
    // The cast gives null for a command buffer of another kind. That case and a primary buffer are
    // passed over silently.
    const auto* recorded = dynamic_cast<GLDeferredCommandBuffer*>(&secondary);
    if (recorded && !recorded->IsPrimary()) recorded->Play();
}

void GLImmediateCommandBuffer::BeginRenderPass(RenderTarget& target, const RenderPass* renderPass,
                                               uint32_t numClearValues,
                                               const ClearValue* clearValues) {
    // A null render pass stays null through the cast. clearValue_ carries what the SetClear
    // methods stored last, next to the caller's own list.
    stateManager().BindRenderPass(target, static_cast<const GLRenderPass*>(renderPass),
                                  {clearValues, numClearValues}, clearValue_);
}

void GLImmediateCommandBuffer::SetClearColor(const Color<float, 4>& color) {
    // The color is kept twice: OpenGL's own value serves glClear, and the copy in clearValue_ is
    // what BeginRenderPass hands on. The two must change together. Depth and stencil follow the
    // same pattern.
    KGL_CHECK(glClearColor(color.r, color.g, color.b, color.a));
    clearValue_.color = color;
}

void GLImmediateCommandBuffer::SetClearDepth(float depth) {
    KGL_CHECK(glClearDepthf(depth));
    clearValue_.depth = depth;
}

void GLImmediateCommandBuffer::SetClearStencil(uint32_t stencil) {
    KGL_CHECK(glClearStencil(GLint(stencil)));
    clearValue_.stencil = stencil;
}

void GLImmediateCommandBuffer::Clear(uint32_t clearFlags) {
    stateManager().Clear(clearFlags);
}

void GLImmediateCommandBuffer::ClearAttachments(uint32_t numAttachments,
                                                const AttachmentClear* attachments) {
    stateManager().ClearBuffers({attachments, numAttachments});
}

// OpenGL ES has a single viewport and scissor: lists of several are passed over.
void GLImmediateCommandBuffer::SetViewports(uint32_t numViewports, const Viewport* viewports) {
    if (numViewports == 1) stateManager().SetViewport(*viewports);
}

void GLImmediateCommandBuffer::SetScissors(uint32_t numScissors, const Scissor* scissors) {
    if (numScissors == 1) stateManager().SetScissor(*scissors);
}

void GLImmediateCommandBuffer::SetPipelineState(PipelineState& pipelineState) {
    const auto& pipeline = static_cast<const GLPipelineState&>(pipelineState);
    // Bind is virtual, so a graphics pipeline sets its depth, rasterizer and blend state here
    // along with the program.
    pipeline.Bind(stateManager());
    // A pipeline of another kind leaves both modes alone, so those of the last graphics pipeline
    // still hold for the next draw.
    if (const auto* graphics = dynamic_cast<const GLGraphicsPSO*>(&pipeline)) {
        drawMode_ = graphics->GetDrawMode();
        primitiveMode_ = graphics->GetPrimitiveMode();
    }
}

void GLImmediateCommandBuffer::SetBlendFactor(const Color<float, 4>& color) {
    stateManager().SetBlendColor(color);
}

void GLImmediateCommandBuffer::SetStencilReference(uint32_t reference, StencilFace face) {
    stateManager().SetStencilRef(GLint(reference), GLTypes::Map(face));
}

void GLImmediateCommandBuffer::SetUniforms(int32_t location, UniformType type, uint32_t count,
                                           const void* data, uint32_t dataSize) {
    // Sizes of 0 or of no whole number of 4-byte units are ignored: 12 bytes pass, 10 don't. The
    // size serves just for this test and isn't passed on; type and count describe the data.
    if (dataSize != 0 && dataSize % 4 == 0) GLSetUniforms(location, type, GLsizei(count), data);
}

void GLImmediateCommandBuffer::SetVertexBuffer(Buffer& buffer) {
    BindVertexArray(glBuffer(buffer).GetVertexArray());
}

void GLImmediateCommandBuffer::SetVertexBufferArray(BufferArray& bufferArray) {
    BindVertexArray(static_cast<GLBufferArray&>(bufferArray).GetVertexArray());
}

void GLImmediateCommandBuffer::BindVertexArray(const GLVertexArrayObject* vertexArray) {
    // Without a vertex array the one bound before stays in place.
    if (vertexArray) stateManager().BindVertexArray(vertexArray->GetID());
}

void GLImmediateCommandBuffer::SetIndexBuffer(Buffer& buffer) {
    // The buffer itself knows the width of its indices here, and reading starts at its beginning.
    // The other overload takes both from the caller.
    SetIndices(glBuffer(buffer).GetID(), glBuffer(buffer).HasShortIndices(), 0);
}

void GLImmediateCommandBuffer::SetIndexBuffer(Buffer& buffer, Format format, uint64_t offset) {
    // Every format but R16UInt is taken as 32-bit indices.
    SetIndices(glBuffer(buffer).GetID(), format == Format::R16UInt, offset);
}

void GLImmediateCommandBuffer::SetIndices(GLuint buffer, bool shortIndices, uint64_t offset) {
    // OpenGL keeps the element buffer binding in the vertex array object, not in the context, so
    // it goes with a vertex array.
    stateManager().BindElementArrayBufferToVAO(buffer);
    // Type and size must change together: the type tells OpenGL how to read the indices, and the
    // size lets IndexAddress turn a first index into bytes.
    indexType_ = shortIndices ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
    indexSize_ = shortIndices ? 2 : 4;
    indexOffset_ = offset;
}

void GLImmediateCommandBuffer::SetResource(Resource& resource, uint32_t slot, uint64_t bindFlags,
                                           uint64_t) {
    switch (resource.GetResourceType()) {
        case ResourceType::Texture:
            refuseStorageImages(bindFlags);
            // A texture without the Sampled flag isn't bound at all.
            if (!(bindFlags & BindFlags::Sampled)) break;
            // OpenGL binds a texture to the active unit, so the unit has to be chosen first.
            stateManager().ActiveTexture(slot);
            stateManager().BindGLTexture(static_cast<GLTexture&>(resource));
            break;
        case ResourceType::Sampler:
            stateManager().BindGL2XSampler(slot, static_cast<GL2XSampler&>(resource));
            break;
        case ResourceType::Buffer: {
            const GLuint buffer = static_cast<GLBuffer&>(resource).GetID();
            // The two tests are independent: a buffer with flags of both kinds is bound to the
            // same slot number at both targets. Sampled and Storage share the shader storage
            // target, so they also share its slots.
            if (bindFlags & BindFlags::ConstantBuffer)
                stateManager().BindBufferBase(GLBufferTarget::Uniform, slot, buffer);
            if (bindFlags & (BindFlags::Sampled | BindFlags::Storage))
                stateManager().BindBufferBase(GLBufferTarget::ShaderStorage, slot, buffer);
            break;
        }
        case ResourceType::Undefined:
            break;
    }
}

void GLImmediateCommandBuffer::ResetResourceSlots(ResourceType type, uint32_t firstSlot,
                                                  uint32_t numSlots, uint64_t bindFlags, uint64_t) {
    constexpr uint32_t slots = 64;
    // Past this point at least one slot is left, whatever the limits below cut off.
    if (numSlots == 0) return;
    // The start is bounded first, because the room for numSlots is reckoned from it and the
    // subtraction could wrap otherwise. With 64 slots, a start of 60 and a count of 10 become 60
    // and 4.
    firstSlot = std::min(firstSlot, slots - 1);
    numSlots = std::min(numSlots, slots - firstSlot);
    switch (type) {
        case ResourceType::Texture:
            refuseStorageImages(bindFlags);
            if (bindFlags & BindFlags::Sampled) stateManager().UnbindTextures(firstSlot, numSlots);
            break;
        case ResourceType::Sampler:
            stateManager().UnbindSamplers(firstSlot, numSlots);
            break;
        case ResourceType::Buffer:
            if (bindFlags & BindFlags::ConstantBuffer)
                stateManager().UnbindBuffersBase(GLBufferTarget::Uniform, firstSlot, numSlots);
            if (bindFlags & (BindFlags::Sampled | BindFlags::Storage))
                stateManager().UnbindBuffersBase(GLBufferTarget::ShaderStorage, firstSlot,
                                                 numSlots);
            // These slots are filled by BeginStreamOutput, not by SetResource, but are emptied
            // here like the others.
            if (bindFlags & BindFlags::StreamOutputBuffer)
                stateManager().UnbindBuffersBase(GLBufferTarget::TransformFeedback, firstSlot,
                                                 numSlots);
            break;
        case ResourceType::Undefined:
            break;
    }
}

void GLImmediateCommandBuffer::SetResourceHeap(ResourceHeap& heap, uint32_t firstSet,
                                               PipelineBindPoint) {
    // The bind point goes unused, as OpenGL has one set of bindings for drawing and compute alike.
    static_cast<GLResourceHeap&>(heap).Bind(stateManager(), firstSet);
}

void GLImmediateCommandBuffer::Draw(uint32_t numVertices, uint32_t firstVertex) {
    KGL_CHECK(glDrawArrays(drawMode_, GLint(firstVertex), GLsizei(numVertices)));
}

void GLImmediateCommandBuffer::DrawIndexed(uint32_t numIndices, uint32_t firstIndex) {
    KGL_CHECK(glDrawElements(drawMode_, GLsizei(numIndices), indexType_, IndexAddress(firstIndex)));
}

void GLImmediateCommandBuffer::DrawInstanced(uint32_t numVertices, uint32_t firstVertex,
                                             uint32_t numInstances) {
    KGL_CHECK(glDrawArraysInstanced(drawMode_, GLint(firstVertex), GLsizei(numVertices),
                                    GLsizei(numInstances)));
}

void GLImmediateCommandBuffer::DrawIndexedInstanced(uint32_t numIndices, uint32_t numInstances,
                                                    uint32_t firstIndex) {
    KGL_CHECK(glDrawElementsInstanced(drawMode_, GLsizei(numIndices), indexType_,
                                      IndexAddress(firstIndex), GLsizei(numInstances)));
}

const void* GLImmediateCommandBuffer::IndexAddress(uint32_t firstIndex) const {
    // With an element buffer bound, OpenGL takes this pointer as a byte offset into that buffer.
    // For 16-bit indices, an offset of 256 and a first index of 10 it is 256 + 10 * 2 = 276.
    return reinterpret_cast<const void*>(indexOffset_ + firstIndex * indexSize_);
}

// The 16-bit size limits one call to 65535 bytes; longer data has to be split.
void GLImmediateCommandBuffer::UpdateBuffer(Buffer& buffer, uint64_t offset, const void* data,
                                            uint16_t dataSize) {
    glBuffer(buffer).Write(offset, data, dataSize);
}

void GLImmediateCommandBuffer::FillBuffer(Buffer& buffer, uint64_t offset, uint32_t value,
                                          uint64_t fillSize) {
    // kWholeSize overrides the offset as well: the fill then starts at 0 and covers the full
    // buffer.
    if (fillSize == kWholeSize)
        glBuffer(buffer).Fill(0, glBuffer(buffer).GetSize(), value);
    else
        glBuffer(buffer).Fill(offset, fillSize, value);
}

void GLImmediateCommandBuffer::CopyBuffer(Buffer& dst, uint64_t dstOffset, Buffer& src,
                                          uint64_t srcOffset, uint64_t size) {
    // CopyFrom takes the source offset before the destination offset, the reverse of the order in
    // this method's parameters.
    glBuffer(dst).CopyFrom(glBuffer(src), srcOffset, dstOffset, size);
}

void GLImmediateCommandBuffer::CopyBufferFromTexture(Buffer&, uint64_t, Texture& src,
                                                     const TextureRegion&, uint32_t, uint32_t) {
    glTexture(src).GetTextureSubImage();
}

void GLImmediateCommandBuffer::CopyTextureFromBuffer(Texture& dst, const TextureRegion& region,
                                                     Buffer& src, uint64_t srcOffset,
                                                     uint32_t rowStride, uint32_t layerStride) {
    // The stride between layers is turned from bytes into rows: 4096 bytes per layer at 256 bytes
    // per row make 16. A row stride of 0 would divide by zero, so 0 rows are passed on instead.
    glTexture(dst).CopyImageFromBuffer(region, glBuffer(src).GetID(), srcOffset, rowStride,
                                       rowStride ? layerStride / rowStride : 0);
}

void GLImmediateCommandBuffer::CopyTexture(Texture& dst, const TextureLocation& dstLocation,
                                           Texture& src, const TextureLocation& srcLocation,
                                           const Extent3D& extent) {
    // Offset and array layer are merged according to the type of the texture they belong to. Each
    // side uses its own type, since source and destination may differ.
    const auto offsetIn = [](const Texture& texture, const TextureLocation& location) {
        return CalcTextureOffset(texture.GetType(), location.offset, location.arrayLayer);
    };
    glTexture(dst).CopyImageSubData(dstLocation.mipLevel, offsetIn(dst, dstLocation),
                                    glTexture(src), srcLocation.mipLevel,
                                    offsetIn(src, srcLocation), extent);
}

void GLImmediateCommandBuffer::GenerateMips(Texture& texture) {
    glTexture(texture).GenerateMips();
}

void GLImmediateCommandBuffer::GenerateMips(Texture& texture,
                                            const TextureSubresource& subresource) {
    glTexture(texture).GenerateMips(subresource);
}

void GLImmediateCommandBuffer::BeginQuery(QueryHeap& heap, uint32_t query) {
    static_cast<GLQueryHeap&>(heap).Begin(query);
}

void GLImmediateCommandBuffer::EndQuery(QueryHeap& heap, uint32_t) {
    // OpenGL ends whichever query is active on the target, so the index isn't needed.
    static_cast<GLQueryHeap&>(heap).End();
}

void GLImmediateCommandBuffer::BeginStreamOutput(uint32_t numBuffers, Buffer* const* buffers) {
    constexpr uint32_t maxBuffers = 4;
    // Buffers after the fourth are passed over. The binding has to be done before feedback begins,
    // because OpenGL refuses to change these bindings while it is active.
    for (uint32_t i = 0; i < std::min(numBuffers, maxBuffers); ++i)
        stateManager().BindBufferBase(GLBufferTarget::TransformFeedback, i,
                                      glBuffer(*buffers[i]).GetID());
    // Transform feedback accepts just points, lines or triangles, while a draw may also use strips
    // and fans. That is why this mode is kept apart from drawMode_. It comes from the last
    // graphics pipeline, which must be set by now.
    KGL_CHECK(glBeginTransformFeedback(primitiveMode_));
}

void GLImmediateCommandBuffer::EndStreamOutput() {
    KGL_CHECK(glEndTransformFeedback());
}

void GLImmediateCommandBuffer::SetGraphicsAPIDependentState(const void* state,
                                                            std::size_t stateSize) {
    // The size stands in for a type check, as the pointer carries no type. A null pointer or a
    // block of another size is ignored.
    if (state && stateSize == sizeof(OpenGLDependentStateDescriptor))
        stateManager().SetGraphicsAPIDependentState(
            *static_cast<const OpenGLDependentStateDescriptor*>(state));
}

}  // namespace KGL
