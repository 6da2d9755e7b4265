#pragma once

#include <GLES3/gl32.h>

#include "kestrom/kgl/PipelineDescriptor.h"

namespace KGL {

class GLStateManager;

// Which pixels pass, and what they leave in the depth and stencil buffers.
class GLDepthStencilState {
public:
    GLDepthStencilState(const DepthDescriptor& depth, const StencilDescriptor& stencil);

    void Bind(GLStateManager& manager) const;
    void BindStencilRefOnly(GLint reference, GLenum face) const;
    void BindStencilWriteMaskOnly() const;
    bool operator==(const GLDepthStencilState&) const = default;

private:
    struct Face {
        GLenum stencilFail = GL_KEEP;
        GLenum depthFail = GL_KEEP;
        GLenum depthPass = GL_KEEP;
        GLenum func = GL_ALWAYS;
        GLint reference = 0;
        GLuint readMask = ~0u;
        GLuint writeMask = ~0u;

        bool operator==(const Face&) const = default;
    };

    static Face Convert(const StencilFaceDescriptor& desc, bool referenceDynamic);
    void BindFace(GLenum face, const Face& state) const;

    // What a switched-off test doesn't use keeps its initial value, so that such states are equal.
    bool depthTest_ = false;
    bool depthWrite_ = false;
    GLenum depthFunc_ = GL_LESS;
    bool stencilTest_ = false;
    bool referenceDynamic_ = false;
    Face front_;
    Face back_;
};

}  // namespace KGL
