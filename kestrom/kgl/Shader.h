#pragma once

#include <string>

#include "kestrom/kgl/RenderSystemChild.h"

namespace KGL {

enum class ShaderType : uint32_t {
    Undefined,
    Vertex,
    TessControl,
    TessEvaluation,
    Geometry,
    Fragment,
    Compute,
};

// One compiled stage of a shader program. A failed compilation still gives a shader: ask it.
class Shader : public Numbered<Shader, kShader> {
public:
    Shader(RenderSystem* renderSystem, ShaderType type) : Numbered(renderSystem), type_(type) {}

    virtual bool HasErrors() const = 0;
    virtual std::string GetReport() const = 0;

    ShaderType GetType() const { return type_; }
    uint64_t GetStageFlags() const;
    virtual bool IsPostTessellationVertex() const { return false; }

private:
    ShaderType type_;
};

}  // namespace KGL
