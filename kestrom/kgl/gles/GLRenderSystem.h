/*
 * Declares the render system for OpenGL ES, which owns what it creates and hands out plain
 * pointers. objects_ holds the objects by address, while contexts_ and queue_ are kept apart
 * because they are made and ended differently. Most overloads of Release just call Remove; those
 * for textures, render targets and samplers first clear what else refers to the object. After a
 * release the pointer is dead, and so is anything that still uses the object through it.
 */
#pragma once

#include <set>
#include <unordered_map>

#include "kestrom/kgl/RenderSystem.h"
#include "kestrom/kgl/gles/GLCommandQueue.h"
#include "kestrom/kgl/gles/GLRenderContext.h"
#include "kestrom/kgl/gles/GLStatePool.h"

namespace KGL {

class GLRenderSystem : public RenderSystem {
public:
    explicit GLRenderSystem(const RenderSystemDescriptor& desc);
    ~GLRenderSystem() override;

    RenderContext* CreateRenderContext(const RenderContextDescriptor& desc,
                                       const std::shared_ptr<Surface>& surface) override;
    void Release(RenderContext& renderContext) override;

    // Null until the first call of CreateRenderContext, which makes the queue.
    CommandQueue* GetCommandQueue() override { return queue_.get(); }
    CommandBuffer* CreateCommandBuffer(const CommandBufferDescriptor& desc) override;
    void Release(CommandBuffer& commandBuffer) override { Remove(commandBuffer); }

    Buffer* CreateBuffer(const BufferDescriptor& desc, const void* initialData) override;
    BufferArray* CreateBufferArray(uint32_t numBuffers, Buffer* const* buffers) override;
    void Release(Buffer& buffer) override { Remove(buffer); }
    void Release(BufferArray& bufferArray) override { Remove(bufferArray); }
    void WriteBuffer(Buffer& buffer, uint64_t offset, const void* data, uint64_t size) override;
    void* MapBuffer(Buffer& buffer, CPUAccess access) override;  // refused
    // Nothing to undo, since MapBuffer gives out no pointer.
    void UnmapBuffer(Buffer&) override {}

    Texture* CreateTexture(const TextureDescriptor& desc, const SrcImageDescriptor* image) override;
    void Release(Texture& texture) override;
    void WriteTexture(Texture& texture, const TextureRegion& region,
                      const SrcImageDescriptor& image) override;
    void ReadTexture(Texture& texture, const TextureRegion& region,
                     const DstImageDescriptor& image) override;  // refused
    Texture* FindTexture(uint32_t id) override;

    Sampler* CreateSampler(const SamplerDescriptor& desc) override;
    void Release(Sampler& sampler) override;

    ResourceHeap* CreateResourceHeap(const ResourceHeapDescriptor& desc) override;
    void Release(ResourceHeap& heap) override { Remove(heap); }

    RenderPass* CreateRenderPass(const RenderPassDescriptor& desc) override;
    void Release(RenderPass& renderPass) override { Remove(renderPass); }
    RenderTarget* CreateRenderTarget(const RenderTargetDescriptor& desc) override;
    void Release(RenderTarget& renderTarget) override;
    RenderTarget* FindRenderTarget(uint32_t id) override;

    Shader* CreateShader(const ShaderDescriptor& desc) override;
    ShaderProgram* CreateShaderProgram(const ShaderProgramDescriptor& desc) override;
    void Release(Shader& shader) override { Remove(shader); }
    void Release(ShaderProgram& program) override { Remove(program); }

    PipelineLayout* CreatePipelineLayout(const PipelineLayoutDescriptor& desc) override;
    void Release(PipelineLayout& layout) override { Remove(layout); }
    // Answers null whatever the blob holds, so a pipeline state has to come from a descriptor.
    PipelineState* CreatePipelineState(const Blob&) override { return nullptr; }
    PipelineState* CreatePipelineState(const GraphicsPipelineDescriptor& desc,
                                       std::unique_ptr<Blob>* serialized) override;
    PipelineState* CreatePipelineState(const ComputePipelineDescriptor& desc,
                                       std::unique_ptr<Blob>* serialized) override;
    void Release(PipelineState& pipelineState) override { Remove(pipelineState); }

    QueryHeap* CreateQueryHeap(const QueryHeapDescriptor& desc) override;
    void Release(QueryHeap& heap) override { Remove(heap); }
    Fence* CreateFence() override;
    void Release(Fence& fence) override { Remove(fence); }

    bool hasRenderExtension(RenderExtesion extension) const override;

private:
    void QueryDriver();
    // Defined in the source file, where its callers are; a call from another file would not link.
    template <class Object, class... Arguments>
    Object* Add(Arguments&&... arguments);
    // Destroys the object, so the reference must not be used afterwards. An object that is not in
    // the map is ignored.
    void Remove(const RenderSystemChild& object) { objects_.erase(&object); }

    // Names as the driver reports them. Being empty also means that the driver has not been
    // queried.
    std::set<std::string> extensions_;
    std::vector<std::unique_ptr<GLRenderContext>> contexts_;  // share everything with the first
    std::unique_ptr<GLCommandQueue> queue_;
    // Outlives the pipeline states that are made with it: the destructor empties objects_ in its
    // body, and members go after that.
    GLStatePool statePool_;
    // The key is the address of the object itself, so that Remove finds the owner from a mere
    // reference.
    std::unordered_map<const RenderSystemChild*, std::unique_ptr<RenderSystemChild>> objects_;
    // Does not own the textures. An entry has to go together with its texture, or FindTexture
    // would return a dangling pointer.
    std::unordered_map<uint32_t, Texture*> textures_;  // by id
    // Kept by the same rule, for FindRenderTarget.
    std::unordered_map<uint32_t, RenderTarget*> renderTargets_;
};

}  // namespace KGL
