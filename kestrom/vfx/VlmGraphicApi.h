#pragma once

#include "kestrom/core/Extent2D.h"
#include "kestrom/graphics/KGLShaderProgram.h"
#include "kestrom/kgl/Geometry.h"
#include "kestrom/kgl/Sampler.h"
#include "kestrom/kgl/UniformType.h"

namespace Vlm {

enum class GpuResType { mesh, shader, texture, canvas };

struct VlmTextureData {
    KGL::Extent2D size;
    KGL::Format format;
    KGL::SamplerFilter filter;
    KGL::SamplerAddressMode addressMode;
    const uint8_t* pixels;
    int bytes;
};

struct VlmMeshData {
    const void* vertices;
    uint32_t vertexCount;
    uint32_t vertexBytes;
    const uint32_t* indices;
    uint32_t indexCount;
    uint32_t indexBytes;
};

struct VlmCanvasInfo {
    KGL::Extent2D size;
    KGL::Format format;
    bool depth;
};

struct VlmPipelineState {
    duzevuzuve::KGLRenderState renderState;
    bool clearsDepth = false;  // before it draws
    float depthClearValue = 0;
};

// What a scene draws with. A scene names its things by ids of its own; a handle is what the GPU
// knows a thing by, so that pictures and targets made elsewhere serve as well. Handle 0 is none.
//
// Everything runs on the render thread.
class VlmGraphicApi {
public:
    virtual ~VlmGraphicApi() = default;

    // True also for what couldn't be made: its handle is 0, and trying again wouldn't help.
    virtual bool hasGpuResource(GpuResType type, uint32_t id) const = 0;
    virtual uint32_t getGpuResHandle(GpuResType type, uint32_t id) const = 0;
    virtual void deleteGpuResource(GpuResType type, uint32_t id) = 0;

    // Each makes what the id stands for when there is none yet, and answers its handle. Meshes and
    // textures that exist take the new content when update is set.
    virtual uint32_t updateMesh(uint32_t id, const KGL::VertexFormat& format,
                                const VlmMeshData& data, bool update) = 0;
    virtual uint32_t createShaderProgram(uint32_t id, const std::string& vertexText,
                                         const std::string& fragmentText,
                                         const VlmPipelineState& state) = 0;
    virtual uint32_t createCanvas(uint32_t id, const VlmCanvasInfo& info) = 0;
    virtual uint32_t getCanvasColorAttachment(uint32_t id) const = 0;
    virtual uint32_t updateTexture(uint32_t id, const VlmTextureData& data, bool update) = 0;

    // Between these two come a target, a program, its uniforms and textures, a mesh, and then draws
    // that may change uniforms and textures in between. When one of them is missing, nothing is
    // drawn.
    virtual void beginDraw() = 0;
    virtual void setCanvas(uint32_t handle) = 0;  // 0: the surface
    virtual void clearDepth(float value) = 0;
    virtual void clearColor(const KGL::Color<float, 4>& color) = 0;
    virtual void setPipelineState(uint32_t shader, const VlmPipelineState& state) = 0;
    virtual void setMesh(uint32_t handle) = 0;
    virtual void setUniform(const std::string& name, KGL::UniformType type, const void* value,
                            uint32_t bytes) = 0;  // ignored when the program has none of that name
    virtual void bindTexture(uint32_t handle, int unit) = 0;
    virtual void draw(uint32_t first, uint32_t count) = 0;  // indices, where the mesh has any
    virtual void endDraw() = 0;

    virtual float getCanvasAspect() const = 0;  // width / height
};

}  // namespace Vlm
