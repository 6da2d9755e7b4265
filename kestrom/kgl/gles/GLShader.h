#pragma once

#include <GLES3/gl32.h>

#include "kestrom/kgl/ShaderDescriptor.h"

namespace KGL {

class GLShader : public Shader {
public:
    GLShader(RenderSystem* renderSystem, const ShaderDescriptor& desc);
    ~GLShader() override;

    bool HasErrors() const override;
    std::string GetReport() const override;

    GLuint GetID() const { return id_; }
    // What the program must settle before it is linked.
    const std::vector<VertexAttribute>& GetVertexAttribs() const { return vertexAttribs_; }
    const std::vector<std::string>& GetVaryings() const { return varyings_; }  // to capture

private:
    std::vector<VertexAttribute> vertexAttribs_;
    std::vector<std::string> varyings_;
    GLuint id_ = 0;
};

void CompileGLShader(GLuint shader, const char* source);

// The log of a shader or program, read with the functions of its kind.
std::string ReadGLInfoLog(GLuint object, decltype(&glGetShaderiv) getParameter,
                          decltype(&glGetShaderInfoLog) getLog);

}  // namespace KGL
