/*
 * Declares the interface between a program and a GPU back end. Load picks the back end by module
 * name; the caller then makes objects with the Create methods, fills or reads them, and gives each
 * back through the matching Release. A back end derives from RenderSystem, implements the pure
 * virtual methods and uses the protected part to check descriptors and to publish its info and
 * capabilities, which the getters return.
 */
#pragma once

#include <memory>

#include "kestrom/kgl/CommandQueue.h"
#include "kestrom/kgl/ImageDescriptor.h"
#include "kestrom/kgl/RenderContext.h"
#include "kestrom/kgl/RenderingCapabilities.h"

namespace KGL {

struct RenderSystemDescriptor {
    std::string moduleName;                // "OpenGLES3"
    // The pointer is untyped, so rendererConfigSize must give the size of the record behind it.
    // The descriptor doesn't own that record.
    const void* rendererConfig = nullptr;  // a record of the back end, such as the one below
    std::size_t rendererConfigSize = 0;
};

struct RendererConfigurationOpenGL {
    int32_t contextProfile = 1;
    int32_t majorVersion = 0;
    int32_t minorVersion = 0;
};

// CopyTextureImageData passes threadCount on to the image conversion.
struct RenderSystemConfiguration {
    // Workers that image conversion may use; the start value stands for one per processor core.
    uint64_t threadCount = 0xFFFFFFFF;
};

enum class RenderExtesion : uint32_t { EXTFramebufferFetch, ARMFramebufferFetch };

// A compiled pipeline that can be stored.
class Blob {
public:
    // Needed because a Blob is destroyed through std::unique_ptr<Blob>, whatever class made it.
    virtual ~Blob() = default;
    virtual const void* GetData() const = 0;
    virtual std::size_t GetSize() const = 0;
};

// Asking for either is answered with a report: there is no debug layer.
class RenderingProfiler;
class RenderingDebugger;

// Makes and owns every GPU object. Create a render context first: it makes the GPU usable on the
// calling thread, where everything else then happens. Descriptors that make no sense throw.
class RenderSystem : public Identified<kRenderSystem, Interface> {
public:
    static std::vector<std::string> FindModules();
    // Null for a module that doesn't exist.
    static std::unique_ptr<RenderSystem> Load(const RenderSystemDescriptor& desc,
                                              RenderingProfiler* profiler = nullptr,
                                              RenderingDebugger* debugger = nullptr);

    virtual RenderContext* CreateRenderContext(const RenderContextDescriptor& desc,
                                               const std::shared_ptr<Surface>& surface = {}) = 0;
    // Takes a reference, so the caller must have a live object, and pointers to it must not be
    // used afterwards. The same holds for the other Release methods.
    virtual void Release(RenderContext& renderContext) = 0;

    // The queue has no Release: it belongs to the system and isn't the caller's to free.
    virtual CommandQueue* GetCommandQueue() = 0;  // null before the first render context
    virtual CommandBuffer* CreateCommandBuffer(const CommandBufferDescriptor& desc = {}) = 0;
    virtual void Release(CommandBuffer& commandBuffer) = 0;

    virtual Buffer* CreateBuffer(const BufferDescriptor& desc,
                                 const void* initialData = nullptr) = 0;
    virtual BufferArray* CreateBufferArray(uint32_t numBuffers, Buffer* const* buffers) = 0;
    virtual void Release(Buffer& buffer) = 0;
    virtual void Release(BufferArray& bufferArray) = 0;
    virtual void WriteBuffer(Buffer& buffer, uint64_t offset, const void* data, uint64_t size) = 0;
    // The mapped pointer is good until UnmapBuffer is called on the same buffer.
    virtual void* MapBuffer(Buffer& buffer, CPUAccess access) = 0;
    virtual void UnmapBuffer(Buffer& buffer) = 0;

    virtual Texture* CreateTexture(const TextureDescriptor& desc,
                                   const SrcImageDescriptor* image = nullptr) = 0;
    virtual void Release(Texture& texture) = 0;
    virtual void WriteTexture(Texture& texture, const TextureRegion& region,
                              const SrcImageDescriptor& image) = 0;
    // Although image is const, its data pointer names the memory that the pixels are written to.
    virtual void ReadTexture(Texture& texture, const TextureRegion& region,
                             const DstImageDescriptor& image) = 0;
    virtual Texture* FindTexture(uint32_t id) = 0;

    virtual Sampler* CreateSampler(const SamplerDescriptor& desc) = 0;
    virtual void Release(Sampler& sampler) = 0;

    virtual ResourceHeap* CreateResourceHeap(const ResourceHeapDescriptor& desc) = 0;
    virtual void Release(ResourceHeap& heap) = 0;

    virtual RenderPass* CreateRenderPass(const RenderPassDescriptor& desc) = 0;
    virtual void Release(RenderPass& renderPass) = 0;
    virtual RenderTarget* CreateRenderTarget(const RenderTargetDescriptor& desc) = 0;
    virtual void Release(RenderTarget& renderTarget) = 0;
    virtual RenderTarget* FindRenderTarget(uint32_t id) = 0;

    virtual Shader* CreateShader(const ShaderDescriptor& desc) = 0;
    virtual ShaderProgram* CreateShaderProgram(const ShaderProgramDescriptor& desc) = 0;
    virtual void Release(Shader& shader) = 0;
    virtual void Release(ShaderProgram& program) = 0;

    virtual PipelineLayout* CreatePipelineLayout(const PipelineLayoutDescriptor& desc) = 0;
    virtual void Release(PipelineLayout& layout) = 0;
    // Rebuilds a pipeline from a Blob, such as one that the overloads below handed out through
    // serialized.
    virtual PipelineState* CreatePipelineState(const Blob& serialized) = 0;
    // serialized is optional; a Blob placed in it belongs to the caller.
    virtual PipelineState* CreatePipelineState(const GraphicsPipelineDescriptor& desc,
                                               std::unique_ptr<Blob>* serialized = nullptr) = 0;
    virtual PipelineState* CreatePipelineState(const ComputePipelineDescriptor& desc,
                                               std::unique_ptr<Blob>* serialized = nullptr) = 0;
    virtual void Release(PipelineState& pipelineState) = 0;

    virtual QueryHeap* CreateQueryHeap(const QueryHeapDescriptor& desc) = 0;
    virtual void Release(QueryHeap& heap) = 0;
    virtual Fence* CreateFence() = 0;
    virtual void Release(Fence& fence) = 0;

    // A back end that doesn't override this reports every extension as absent, so callers need a
    // path that works without them.
    virtual bool hasRenderExtension(RenderExtesion /*extension*/) const { return false; }

    const std::string& GetName() const { return name_; }
    int32_t GetRendererID() const { return rendererID_; }
    const RendererInfo& GetRendererInfo() const { return info_; }
    const RenderingCapabilities& GetRenderingCaps() const { return caps_; }
    const RenderSystemConfiguration& GetConfiguration() const { return config_; }
    // Replaces the whole record, so to change one setting start from a copy of what
    // GetConfiguration returns.
    virtual void SetConfiguration(const RenderSystemConfiguration& config) { config_ = config; }

protected:
    // Until a back end calls this and SetRenderingCaps, the getters return default values.
    void SetRendererInfo(const RendererInfo& info) { info_ = info; }
    void SetRenderingCaps(const RenderingCapabilities& caps) { caps_ = caps; }

    // Called by back ends before they create an object.
    static void AssertCreateBuffer(const BufferDescriptor& desc, uint64_t maxSize);
    // Requires at least one buffer and no null among them; an empty array is an error, not an
    // empty result.
    static void AssertCreateBufferArray(uint32_t numBuffers, Buffer* const* buffers);
    static void AssertCreateShader(const ShaderDescriptor& desc);
    static void AssertCreateShaderProgram(const ShaderProgramDescriptor& desc);
    static void AssertCreateRenderTarget(const RenderTargetDescriptor& desc);
    static void AssertCreateRenderPass(const RenderPassDescriptor& desc);
    // useCase just adds words to the error text, and null leaves them out. A buffer larger than
    // required passes.
    static void AssertImageDataSize(std::size_t dataSize, std::size_t requiredDataSize,
                                    const char* useCase = nullptr);

    // Hands out pixels read back in a texture's own format as the caller wants them.
    void CopyTextureImageData(const DstImageDescriptor& dst, const Extent3D& extent, Format format,
                              const void* data, uint32_t rowStride) const;

private:
    // Name and ID have no setter: Load fills them in after the back end is allocated, so its
    // constructor still sees an empty name and an ID of 0.
    std::string name_;
    int32_t rendererID_ = 0;
    RendererInfo info_;
    RenderingCapabilities caps_;
    RenderSystemConfiguration config_;
};

}  // namespace KGL
