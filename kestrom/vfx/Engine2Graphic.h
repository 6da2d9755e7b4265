#pragma once

#include <map>

#include "kestrom/graphics/KGLGraphic.h"
#include "kestrom/vfx/VlmGraphicApi.h"

namespace duzevuzuve {

// Draws scenes with the engine's graphics. Each template effect owns one and tells it before every
// frame what it draws with:
//
//     setCanvasStdSize(env.graphic->getCanvasSize());
//     updateKGLGraphic(env.graphic->getKGLGraphic());
class Engine2Graphic : public Vlm::VlmGraphicApi {
public:
    // A scene's own canvases get no more pixels than this.
    void setCanvasStdSize(KGL::Extent2D size);
    void updateKGLGraphic(KGLGraphic* graphic) { graphic_ = graphic; }
    // Everything that was made here.
    void deleteGpuResource();

    bool hasGpuResource(Vlm::GpuResType type, uint32_t id) const override;
    uint32_t getGpuResHandle(Vlm::GpuResType type, uint32_t id) const override;
    void deleteGpuResource(Vlm::GpuResType type, uint32_t id) override;

    uint32_t updateMesh(uint32_t id, const KGL::VertexFormat& format, const Vlm::VlmMeshData& data,
                        bool update) override;
    uint32_t createShaderProgram(uint32_t id, const std::string& vertexText,
                                 const std::string& fragmentText,
                                 const Vlm::VlmPipelineState& state) override;
    uint32_t createCanvas(uint32_t id, const Vlm::VlmCanvasInfo& info) override;
    uint32_t getCanvasColorAttachment(uint32_t id) const override;
    uint32_t updateTexture(uint32_t id, const Vlm::VlmTextureData& data, bool update) override;

    void beginDraw() override;
    void setCanvas(uint32_t handle) override;
    void clearDepth(float value) override;
    void clearColor(const KGL::Color<float, 4>& color) override;
    void setPipelineState(uint32_t shader, const Vlm::VlmPipelineState& state) override;
    void setMesh(uint32_t handle) override;
    void setUniform(const std::string& name, KGL::UniformType type, const void* value,
                    uint32_t bytes) override;
    void bindTexture(uint32_t handle, int unit) override;
    void draw(uint32_t first, uint32_t count) override;
    void endDraw() override;

    float getCanvasAspect() const override;

private:
    // What was made for the scene's ids; null for what couldn't be.
    template <class Object>
    using Made = std::map<uint32_t, std::shared_ptr<Object>>;

    // Calls it with what was made of that type.
    template <class Self, class Visit>
    static auto visit(Self& self, Vlm::GpuResType type, Visit&& visit);

    Made<KGLVertexBuffer> meshes_;
    Made<KGLShaderProgram> shaders_;
    Made<KGLTexture> textures_;
    Made<KGLRenderTarget> canvases_;

    KGLGraphic* graphic_ = nullptr;
    KGL::Extent2D canvasSize_{1920, 1080};

    // Of the draw that goes on; null and false for what is missing.
    bool inPass_ = false;
    KGLShaderProgram* shader_ = nullptr;
    KGLVertexBuffer* mesh_ = nullptr;
    std::vector<KGL::Texture*> boundTextures_;  // by unit
};

}  // namespace duzevuzuve
