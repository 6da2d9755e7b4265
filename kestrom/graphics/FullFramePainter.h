#pragma once

#include <string>
#include <utility>

#include "kestrom/graphics/PosUvVertexPainter.h"

namespace duzevuzuve {

// One pass over the whole target with a fragment program of its own.
class FullFramePainter : public PosUvVertexPainter {
public:
    explicit FullFramePainter(std::string fragmentShader)
        : fragmentShader_(std::move(fragmentShader)) {}

protected:
    ShaderProgramCreateInfo getShaderProgramCreateInfo() override {
        return {bypass_vertex_shader, fragmentShader_, getVertexFormat()};
    }

private:
    const std::string fragmentShader_;
};

}  // namespace duzevuzuve
