#pragma once

#include "kestrom/kgl/PipelineState.h"
#include "kestrom/kgl/gles/GLStatePool.h"

namespace KGL {

class GLShaderProgram;
class GLStateManager;

// A shader program and the slots that its resources are read from.
class GLPipelineState : public PipelineState {
public:
    GLPipelineState(RenderSystem* renderSystem, GLStatePool& pool, const PipelineLayout* layout,
                    const ShaderProgram* program);

    virtual void Bind(GLStateManager& manager) const;

private:
    const GLShaderProgram& program_;
    std::shared_ptr<const GLShaderBindingLayout> bindingLayout_;
};

// All that a draw needs besides its resources.
class GLGraphicsPSO : public GLPipelineState {
public:
    GLGraphicsPSO(RenderSystem* renderSystem, GLStatePool& pool,
                  const GraphicsPipelineDescriptor& desc);

    void Bind(GLStateManager& manager) const override;
    GLenum GetDrawMode() const { return drawMode_; }
    GLenum GetPrimitiveMode() const { return primitiveMode_; }  // for transform feedback

private:
    GLenum drawMode_;
    GLenum primitiveMode_;
    std::shared_ptr<const GLDepthStencilState> depthStencil_;
    std::shared_ptr<const GLRasterizerState> rasterizer_;
    std::shared_ptr<const GLBlendState> blend_;
    std::vector<Viewport> viewports_;
    std::vector<Scissor> scissors_;
};

}  // namespace KGL
