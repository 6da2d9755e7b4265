/*
 * Builds pipeline states from descriptors and applies them through GLStateManager. Translation and
 * checks happen in the constructors, which throw std::invalid_argument for a missing program or
 * too many viewports or scissors, so Bind just hands over finished objects. State blocks and
 * binding layouts come from a GLStatePool and are held by shared pointers to const. A graphics
 * pipeline lets its base class bind the program and resource slots first, then adds its own state.
 */
#include "kestrom/kgl/gles/GLPipelineState.h"

#include <stdexcept>
#include <string>

#include "kestrom/kgl/BasicPipelineLayout.h"
#include "kestrom/kgl/gles/GLRenderPass.h"
#include "kestrom/kgl/gles/GLShaderProgram.h"
#include "kestrom/kgl/gles/GLStateManager.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

namespace {

// Called from the initializer list, because program_ is a reference and needs an object before the
// constructor's body runs. The program isn't owned and has to outlive the pipeline state.
const GLShaderProgram& requireProgram(const ShaderProgram* program) {
    if (!program)
        throw std::invalid_argument(
            "failed to create pipeline state due to missing shader program");
    return static_cast<const GLShaderProgram&>(*program);
}

void checkCount(const char* objects, size_t count) {
    // The limit itself is allowed: 16 pass, 17 throw.
    constexpr size_t limit = 16;
    if (count > limit)
        throw std::invalid_argument("too many " + std::string(objects) +
                                    " in graphics pipeline state (" + std::to_string(count) +
                                    " specified, but limit is " + std::to_string(limit) + ")");
}

}  // namespace

GLPipelineState::GLPipelineState(RenderSystem* renderSystem, GLStatePool& pool,
                                 const PipelineLayout* layout, const ShaderProgram* program)
    : PipelineState(renderSystem), program_(requireProgram(program)) {
    // The layout is optional. Without one, or with one that has no bindings, bindingLayout_ stays
    // null and Bind leaves the resource slots alone.
    if (!layout) return;
    GLShaderBindingLayout bindingLayout(static_cast<const BasicPipelineLayout&>(*layout));
    if (bindingLayout.HasBindings()) bindingLayout_ = pool.Share(std::move(bindingLayout));
}

void GLPipelineState::Bind(GLStateManager& manager) const {
    manager.BindShaderProgram(program_.GetID());
    if (bindingLayout_) program_.BindResourceSlots(bindingLayout_);
}

GLGraphicsPSO::GLGraphicsPSO(RenderSystem* renderSystem, GLStatePool& pool,
                             const GraphicsPipelineDescriptor& desc)
    : GLPipelineState(renderSystem, pool, desc.pipelineLayout, desc.shaderProgram),
      drawMode_(GLTypes::ToDrawMode(desc.primitiveTopology)),
      primitiveMode_(GLTypes::ToPrimitiveMode(desc.primitiveTopology)),
      depthStencil_(pool.Share(GLDepthStencilState(desc.depth, desc.stencil))),
      rasterizer_(pool.Share(GLRasterizerState(desc.rasterizer))),
      viewports_(desc.viewports),
      scissors_(desc.scissors) {
    const auto* renderPass = static_cast<const GLRenderPass*>(desc.renderPass);
    // Without a render pass the blend state is made for one color attachment.
    blend_ =
        pool.Share(GLBlendState(desc.blend, renderPass ? renderPass->GetNumColorAttachments() : 1));
    checkCount("viewports", viewports_.size());
    checkCount("scissors", scissors_.size());
}

void GLGraphicsPSO::Bind(GLStateManager& manager) const {
    GLPipelineState::Bind(manager);
    manager.BindDepthStencilState(depthStencil_);
    manager.BindRasterizerState(rasterizer_);
    manager.BindBlendState(blend_);
    // OpenGL ES has a single viewport and scissor; a longer list is for renderers with more.
    if (viewports_.size() == 1) manager.SetViewport(viewports_.front());
    if (scissors_.size() == 1) manager.SetScissor(scissors_.front());
}

}  // namespace KGL
