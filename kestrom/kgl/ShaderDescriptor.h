#pragma once

#include <string_view>
#include <vector>

#include "kestrom/kgl/Shader.h"
#include "kestrom/kgl/VertexFormat.h"

namespace KGL {

enum class ShaderSourceType : uint32_t { CodeString, CodeFile, BinaryBuffer, BinaryFile };

bool IsShaderSourceCode(ShaderSourceType type);
bool IsShaderSourceBinary(ShaderSourceType type);

struct ShaderDescriptor {
    ShaderType type = ShaderType::Undefined;
    const char* source = nullptr;  // text, file name or binary data
    std::size_t sourceSize = 0;    // bytes; text ends with NUL and needs none
    ShaderSourceType sourceType = ShaderSourceType::CodeFile;
    const char* entryPoint = nullptr;
    const char* profile = nullptr;
    uint64_t flags = 0;
    struct {
        std::vector<VertexAttribute> inputAttribs;
        std::vector<VertexAttribute> outputAttribs;  // captured by stream output
    } vertex;
    struct {
        std::vector<FragmentAttribute> outputAttribs;
    } fragment;
};

// Takes the file for text or binary by its extension.
ShaderDescriptor ShaderDescFromFile(ShaderType type, const char* filename,
                                    const char* entryPoint = nullptr, const char* profile = nullptr,
                                    uint64_t flags = 0);

// The stages to link; each slot takes a shader of its own type or none.
struct ShaderProgramDescriptor {
    Shader* vertexShader = nullptr;
    Shader* tessControlShader = nullptr;
    Shader* tessEvaluationShader = nullptr;
    Shader* geometryShader = nullptr;
    Shader* fragmentShader = nullptr;
    Shader* computeShader = nullptr;
};

ShaderProgramDescriptor ShaderProgramDesc(const std::vector<Shader*>& shaders);

}  // namespace KGL
