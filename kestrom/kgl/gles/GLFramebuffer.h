#pragma once

#include <GLES3/gl32.h>

#include <utility>

#include "kestrom/kgl/gles/GLStateManager.h"

namespace KGL {

// Owns the name of a framebuffer object.
class GLFramebuffer {
public:
    GLFramebuffer();
    ~GLFramebuffer();
    GLFramebuffer(const GLFramebuffer&) = delete;
    GLFramebuffer& operator=(const GLFramebuffer&) = delete;

    void Bind(GLFramebufferTarget target = GLFramebufferTarget::Framebuffer) const;
    GLuint GetID() const { return id_; }

private:
    GLuint id_ = 0;
};

// Owns the name of a renderbuffer, which is an image that can only be drawn into.
class GLRenderbuffer {
public:
    GLRenderbuffer(GLenum internalFormat, const Extent2D& size, uint32_t samples);
    GLRenderbuffer(GLRenderbuffer&& other) noexcept : id_(std::exchange(other.id_, 0)) {}
    ~GLRenderbuffer();

    static void AllocStorage(GLuint renderbuffer, GLenum internalFormat, const Extent2D& size,
                             uint32_t samples);
    GLuint GetID() const { return id_; }

private:
    GLuint id_ = 0;
};

// Attach to the framebuffer bound to `target`. The layer is a slice or a cube's face, too.
void AttachTexture(const GLTexture& texture, GLenum attachment, uint32_t mipLevel,
                   uint32_t arrayLayer, GLenum target = GL_FRAMEBUFFER);
void AttachRenderbuffer(GLuint renderbuffer, GLenum attachment, GLenum target = GL_FRAMEBUFFER);

// False, with `info` in the log, when the bound framebuffer can't be drawn into.
bool ValidateFramebufferStatus(const char* info);

}  // namespace KGL
