#pragma once

#include "kestrom/kgl/ShaderDescriptor.h"
#include "kestrom/kgl/ShaderReflection.h"

namespace KGL {

// Shaders linked into what a pipeline runs. A failed link still gives a program: ask it.
class ShaderProgram : public Numbered<ShaderProgram, kShaderProgram> {
public:
    using Numbered::Numbered;

    virtual bool HasErrors() const = 0;
    virtual std::string GetReport() const = 0;
    virtual int32_t FindUniformLocation(const char* name) const = 0;  // -1: not in use
    virtual bool Reflect(ShaderReflection& reflection) const = 0;
};

}  // namespace KGL
