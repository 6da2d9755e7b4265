/*
 * Creates framebuffer and renderbuffer names, gives renderbuffers their storage and attaches
 * images to a framebuffer. Binding and deleting go through GLStateManager, while the other steps
 * call OpenGL directly. The attach functions and the status check work on whatever framebuffer is
 * bound, so the order is Bind, then the attachments, then ValidateFramebufferStatus.
 */
#include "kestrom/kgl/gles/GLFramebuffer.h"

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLTexture.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

GLFramebuffer::GLFramebuffer() {
    KGL_CHECK(glGenFramebuffers(1, &id_));
}

GLFramebuffer::~GLFramebuffer() {
    GLStateManager::DeleteFramebuffer(id_);
}

void GLFramebuffer::Bind(GLFramebufferTarget target) const {
    GLStateManager::Get()->BindFramebuffer(target, id_);
}

GLRenderbuffer::GLRenderbuffer(GLenum internalFormat, const Extent2D& size, uint32_t samples) {
    KGL_CHECK(glGenRenderbuffers(1, &id_));
    AllocStorage(id_, internalFormat, size, samples);
}

GLRenderbuffer::~GLRenderbuffer() {
    // A moved-from object holds 0 and has nothing to delete.
    if (id_ != 0) GLStateManager::DeleteRenderbuffer(id_);
}

void GLRenderbuffer::AllocStorage(GLuint renderbuffer, GLenum internalFormat, const Extent2D& size,
                                  uint32_t samples) {
    // The storage calls below act on the bound renderbuffer and take no name, so binding comes
    // first.
    GLStateManager::Get()->BindRenderbuffer(renderbuffer);
    const auto width = GLsizei(size.width), height = GLsizei(size.height);
    // 0 and 1 both mean an image without multisampling; 4 takes the other call.
    if (samples < 2)
        KGL_CHECK(glRenderbufferStorage(GL_RENDERBUFFER, internalFormat, width, height));
    else
        KGL_CHECK(glRenderbufferStorageMultisample(GL_RENDERBUFFER, GLsizei(samples),
                                                   internalFormat, width, height));
}

void AttachTexture(const GLTexture& texture, GLenum attachment, uint32_t mipLevel,
                   uint32_t arrayLayer, GLenum target) {
    const GLuint id = texture.GetID();
    const auto level = GLint(mipLevel), layer = GLint(arrayLayer);
    // A renderbuffer has no mip levels or layers, so both are dropped here.
    if (texture.IsRenderbuffer()) return AttachRenderbuffer(id, attachment, target);
    switch (texture.GetTarget()) {
        case GLTextureTarget::Texture2D:
            KGL_CHECK(glFramebufferTexture2D(target, attachment, GL_TEXTURE_2D, id, level));
            break;
        case GLTextureTarget::TextureCubeMap:
            // Each face of a cube is a target of its own in OpenGL, so the layer chooses the
            // target here instead of being passed as a number.
            KGL_CHECK(glFramebufferTexture2D(target, attachment,
                                             GLTypes::ToTextureCubeMap(arrayLayer), id, level));
            break;
        case GLTextureTarget::Texture3D:
        case GLTextureTarget::Texture2DArray:
            KGL_CHECK(glFramebufferTextureLayer(target, attachment, id, level, layer));
            break;
    }
}

void AttachRenderbuffer(GLuint renderbuffer, GLenum attachment, GLenum target) {
    KGL_CHECK(glFramebufferRenderbuffer(target, attachment, GL_RENDERBUFFER, renderbuffer));
}

bool ValidateFramebufferStatus(const char* info) {
    // GL_FRAMEBUFFER means the draw framebuffer here; one that is bound just for reading is not
    // looked at.
    const GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER);
    GLThrowIfFailed(status, GL_FRAMEBUFFER_COMPLETE, info);
    return status == GL_FRAMEBUFFER_COMPLETE;
}

}  // namespace KGL
