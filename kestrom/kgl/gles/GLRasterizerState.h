#pragma once

#include <GLES3/gl32.h>

#include "kestrom/kgl/PipelineDescriptor.h"

namespace KGL {

class GLStateManager;

// Which triangles are drawn, and where their depth lies.
class GLRasterizerState {
public:
    explicit GLRasterizerState(const RasterizerDescriptor& desc);

    void Bind(GLStateManager& manager) const;
    bool operator==(const GLRasterizerState&) const = default;

private:
    GLenum cullFace_;  // 0: both faces are drawn
    GLenum frontFace_;
    bool discard_;
    bool scissorTest_;
    float lineWidth_;
    float offsetFactor_;
    float offsetUnits_;
};

}  // namespace KGL
