#pragma once

#include <GLES3/gl32.h>

#include <vector>

#include "kestrom/kgl/PipelineDescriptor.h"

namespace KGL {

class GLStateManager;

// How drawn colours mix with those already in the target.
class GLBlendState {
public:
    GLBlendState(const BlendDescriptor& desc, uint32_t numColorAttachments);

    void Bind(GLStateManager& manager) const;
    void BindColorMaskOnly() const;
    bool operator==(const GLBlendState&) const = default;

private:
    // Replaces what is there, unless the descriptor says otherwise.
    struct Target {
        GLenum srcColor = GL_ONE;
        GLenum dstColor = GL_ZERO;
        GLenum colorEquation = GL_FUNC_ADD;
        GLenum srcAlpha = GL_ONE;
        GLenum dstAlpha = GL_ZERO;
        GLenum alphaEquation = GL_FUNC_ADD;
        Color<bool, 4> colorMask;

        bool operator==(const Target&) const = default;
    };

    static Target Convert(const BlendTargetDescriptor& desc);

    bool enabled_ = false;  // for any target
    bool staticFactor_;
    Color<float, 4> factor_;
    bool alphaToCoverage_;
    std::vector<Target> targets_;  // one for all attachments, or one for each
};

}  // namespace KGL
