#pragma once

#include <map>
#include <string>
#include <vector>

#include "kestrom/graphics/KGLOwned.h"
#include "kestrom/kgl/PipelineState.h"
#include "kestrom/kgl/Shader.h"
#include "kestrom/kgl/ShaderProgram.h"

namespace duzevuzuve {

// How what a program draws meets what is already in the target.
struct KGLRenderState {
    KGL::DepthDescriptor depth;
    KGL::BlendTargetDescriptor blend;
    KGL::CullMode cullMode = KGL::CullMode::Disabled;
    KGL::PrimitiveTopology topology = KGL::PrimitiveTopology::TriangleList;

    bool operator==(const KGLRenderState&) const = default;
};

struct ShaderProgramCreateInfo {
    std::string vertexShader;
    std::string fragmentShader;
    KGL::VertexFormat vertexFormat;
    KGLRenderState renderState;                     // pipeline state 0
    std::vector<KGLRenderState> extraRenderStates;  // pipeline states 1, 2, ...
};

struct KGLPipeLineState {
    KGLRenderState renderState;
    KGLOwned<KGL::PipelineState> pipelineState;
};

// A linked shader program with a pipeline state for each render state it was drawn with. Made by
// KGLGraphic::createShaderProgram.
class KGLShaderProgram {
public:
    // Null when there is none of that number.
    KGLPipeLineState* getPSO(int index) const;
    // Makes one on first use of a render state.
    KGLPipeLineState* getPSO(const KGLRenderState& renderState);
    void createPSO(const KGLRenderState& renderState);

    // -1 when the program has no such uniform.
    int32_t FindUniformLocation(const std::string& name);

    uint32_t getUniqueID() const { return uniqueIDOf(program); }

    KGLOwned<KGL::Shader> vertexShader;
    KGLOwned<KGL::Shader> fragmentShader;
    KGLOwned<KGL::ShaderProgram> program;
    KGL::VertexFormat vertexFormat;

private:
    std::vector<std::unique_ptr<KGLPipeLineState>> pipelineStates_;
    std::map<std::string, int32_t> uniformLocations_;
};

}  // namespace duzevuzuve
