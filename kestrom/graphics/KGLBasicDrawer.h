#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "kestrom/graphics/KGLDrawCallback.h"
#include "kestrom/graphics/KGLRenderTarget.h"
#include "kestrom/graphics/UniformVariableArray.h"

namespace duzevuzuve {

class KGLGraphic;

// How a caller wants a painter to meet what is already in the target. Each painter maps it to one
// of its pipeline states.
enum class PipelineBlendState { copy, over, add, multiply };

// What one draw takes besides the painter. Nothing in it is owned.
struct KGLDrawData {
    KGLVertexBuffer* vertexBuffer = nullptr;   // null: the callback's, else the painter's
    std::vector<KGLTexture*> textures;         // for the slots 0, 1, 2, ...
    UniformVariableArray* uniforms = nullptr;  // after the painter's, instead of the callback's
    KGLDrawCallback* callback = nullptr;
    KGLRenderState* renderState = nullptr;  // takes the place of the pipeline index
};

// Base of every painter: its shader program, built at the first draw, and the draw itself. A
// painter only describes its program, its mesh and its uniforms, and stays with one graphic.
//
// What a fragment program reads from a picture is multiplied by its alpha, and so must be what it
// writes. One that changes colours does so in between:
//     vec4 color = straight(texture2D(tex, uv));
//     ...
//     gl_FragColor = multiplied(color);
class KGLBasicDrawer {
public:
    KGLBasicDrawer() = default;
    virtual ~KGLBasicDrawer() = default;
    KGLBasicDrawer(const KGLBasicDrawer&) = delete;
    KGLBasicDrawer& operator=(const KGLBasicDrawer&) = delete;

    virtual void destroy() { programs_.clear(); }

    // Whether the driver takes the program, for those that come from files. Else nothing is drawn.
    bool isUsable();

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

    // Clear it where each pixel takes only the texel at its own place: textures of the target's
    // size then cost half as much.
    bool smooth = true;

    virtual int getGsoIndex(PipelineBlendState blend) const { return 0; }
    virtual KGL::VertexFormat getVertexFormat() const = 0;

protected:
    virtual ShaderProgramCreateInfo getShaderProgramCreateInfo() = 0;
    // Lines that go before the fragment program. Each text gets a program of its own.
    virtual std::string getShaderDefines() const { return ""; }
    virtual KGLVertexBuffer* getVertexBuffer(KGL::CommandBuffer* commands) { return nullptr; }
    virtual void setUniforms(KGL::CommandBuffer* commands, KGLShaderProgram* program) {}
    // What the target shows before the draw, for programs that read it behind the other textures.
    virtual KGLTexture* getUnderlay(KGLRenderTarget* target) { return nullptr; }

private:
    KGLShaderProgram* findProgram(KGLGraphic* graphic);

    std::map<std::string, std::shared_ptr<KGLShaderProgram>> programs_;
};

// A painter whose uniforms are members that its constructor registers by name.
class KGLBasicDrawerWithUniforms : public KGLBasicDrawer {
protected:
    // Registers an integer that picks what the fragment program does. It is compiled in as
    // "#define name value": asking a uniform for every pixel would cost a third more.
    void addSwitch(const char* name, const int* value) { switches_.emplace_back(name, value); }
    std::string getShaderDefines() const override;

    void setUniforms(KGL::CommandBuffer* commands, KGLShaderProgram* program) override {
        uniforms_.setUniformValues(commands, program);
    }

    UniformVariableArray uniforms_;

private:
    std::vector<std::pair<const char*, const int*>> switches_;
};

}  // namespace duzevuzuve
