#pragma once

#include <vector>

#include "kestrom/graphics/KGLDrawCallback.h"
#include "kestrom/graphics/KGLRenderTarget.h"
#include "kestrom/graphics/UniformVariableArray.h"

namespace duzevuzuve {

// How a caller wants a painter to meet what is already in the target. Each painter maps it to one
// of its pipeline states.
enum class PipelineBlendState { copy, over, add, multiply };

// What one draw takes besides the painter. Nothing in it is owned.
struct KGLDrawData {
    KGLVertexBuffer* vertexBuffer = nullptr;  // null: the callback's, else the painter's
    std::vector<KGLTexture*> textures;        // for the slots 0, 1, 2, ...
    UniformVariableArray* uniforms =
        nullptr;  // set after the painter's, in place of the callback's
    KGLDrawCallback* callback = nullptr;
    KGLRenderState* renderState = nullptr;  // takes the place of the pipeline index
};

// Base of every painter: one shader program, built at the first draw, and the draw itself. A
// painter only describes its program, its mesh and its uniforms, and stays with one graphic.
class KGLBasicDrawer {
public:
    KGLBasicDrawer() = default;
    virtual ~KGLBasicDrawer() = default;
    KGLBasicDrawer(const KGLBasicDrawer&) = delete;
    KGLBasicDrawer& operator=(const KGLBasicDrawer&) = delete;

    bool inited() const { return program_ != nullptr; }
    virtual void destroy() { program_ = nullptr; }

    // Draws on the calling thread's graphic and submits at once. A null target is the surface, a
    // null viewport all of the target. pipeline comes from getGsoIndex().
    void draw(const KGLDrawData& data, KGLRenderTarget* target, const KGL::Viewport* viewport,
              int pipeline);
    void draw(KGLDrawCallback* callback, KGLRenderTarget* target, const KGL::Viewport* viewport,
              int pipeline);
    void draw(KGLVertexBuffer* mesh, KGLTexture* texture, KGLRenderTarget* target,
              const KGL::Viewport* viewport, int pipeline);
    void draw(KGLVertexBuffer* mesh, UniformVariableArray* uniforms, KGLTexture* texture,
              KGLRenderTarget* target, const KGL::Viewport* viewport, int pipeline);

    virtual int getGsoIndex(PipelineBlendState blend) const { return 0; }
    virtual KGL::VertexFormat getVertexFormat() const = 0;

protected:
    virtual ShaderProgramCreateInfo getShaderProgramCreateInfo() = 0;
    virtual KGLVertexBuffer* getVertexBuffer(KGL::CommandBuffer* commands) { return nullptr; }
    virtual void setUniforms(KGL::CommandBuffer* commands, KGLShaderProgram* program) {}

private:
    std::shared_ptr<KGLShaderProgram> program_;
};

// A painter whose uniforms are members that its constructor registers by name.
class KGLBasicDrawerWithUniforms : public KGLBasicDrawer {
protected:
    void setUniforms(KGL::CommandBuffer* commands, KGLShaderProgram* program) override {
        uniforms_.setUniformValues(commands, program);
    }

    UniformVariableArray uniforms_;
};

}  // namespace duzevuzuve
