/*
 * Wraps raw OpenGL ES names for textures, fences, framebuffers and programs in owners that free
 * them. An object stores the id of the current context when it is made, and compares it with that
 * of the calling thread before the name is used again or deleted. An init() keeps what it has if
 * the request is unchanged; otherwise it destroys that first, builds anew and leaves nothing
 * behind on failure. RenderTarget owns the GLTexture it draws into, and GLShader links two
 * loadShader() results. Unbinding sets the binding to 0 and doesn't restore an earlier one.
 */
#include "kestrom/graphics/RawGL.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/EventReporter.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/KGLGraphic.h"

namespace duzevuzuve {

namespace {

constexpr GLsizei kLargestSide = 3840;

// The info log of a shader or a program.
template <class GetParameter, class GetLog>
std::string infoLog(GLuint name, GetParameter getParameter, GetLog getLog) {
    // OpenGL counts the closing null in this length, and reports 0 when there is no log, which
    // gives an empty string.
    GLint length = 0;
    KGL_CHECK(getParameter(name, GL_INFO_LOG_LENGTH, &length));
    std::string text(std::max(length, 0), '\0');
    KGL_CHECK(getLog(name, length, nullptr, text.data()));
    return text;
}

}  // namespace

// Objects start with environment 0 as well, so an equal id alone doesn't prove that one was made;
// the callers test the name too.
int64_t getGlEnvuuid() {
    const KGLGraphic* graphic = KGLGraphic::getThreadLocalGraphic();
    const KGL::RenderContext* context = graphic ? graphic->getRenderContext() : nullptr;
    return context ? context->GetUniqueID() : 0;
}

void doGlBarrier() {
    // glGetError resets the flag it returns, so reading the error is what clears it.
    if (const GLenum error = glGetError()) {
        av_log(nullptr, AV_LOG_ERROR, "[GLES3] GlBarrier worked for glError (0x%x)\n", error);
    }
}

GLuint loadShader(GLenum type, const std::string& source) {
    const GLuint shader = glCreateShader(type);
    if (shader == 0) return 0;
    const char* text = source.c_str();
    KGL_CHECK(glShaderSource(shader, 1, &text, nullptr));
    KGL_CHECK(glCompileShader(shader));
    GLint compiled = GL_FALSE;
    KGL_CHECK(glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled));
    if (compiled) return shader;
    av_log(nullptr, AV_LOG_ERROR, "compileShader error: %s\n",
           infoLog(shader, glGetShaderiv, glGetShaderInfoLog).c_str());
    // A shader that failed to compile still holds a name, and the caller, who gets 0, could not
    // free it.
    KGL_CHECK(glDeleteShader(shader));
    return 0;
}

bool GLTexture::init(GLenum format, GLsizei width, GLsizei height) {
    // A texture that already fits is kept together with its pixels, so init() doesn't clear it.
    if (matches(format, width, height)) return true;
    // This has to come before environment_ is overwritten, or a name from another context would
    // pass for one of this context and be deleted here.
    destroy();
    if (std::max(width, height) > kLargestSide) {
        av_log(nullptr, AV_LOG_ERROR, "texture Size too large\n");
        return false;
    }

    environment_ = getGlEnvuuid();
    format_ = format;
    width_ = width;
    height_ = height;
    KGL_CHECK(glGenTextures(1, &name_));
    bind();
    KGL_CHECK(glTexParameteri(target_, GL_TEXTURE_MIN_FILTER, GL_LINEAR));
    KGL_CHECK(glTexParameteri(target_, GL_TEXTURE_MAG_FILTER, GL_LINEAR));
    KGL_CHECK(glTexParameteri(target_, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE));
    KGL_CHECK(glTexParameteri(target_, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE));
    // The null pointer reserves storage without filling it, so the contents are undefined until
    // update() or a draw. The error is read directly because it decides the result, for instance
    // when memory runs out.
    glTexImage2D(target_, 0, format, width, height, 0, format, GL_UNSIGNED_BYTE, nullptr);
    const GLenum error = glGetError();
    unbind();
    if (error == GL_NO_ERROR) return true;

    av_log(nullptr, AV_LOG_ERROR, "[GLES3] after glTexImage2D() glError (0x%x)\n", error);
    reportGlobalEvent("fatalgl", "glTexImage2D_" + std::to_string(error));
    // Sets the name back to 0, so that inited() doesn't report a texture without storage.
    destroy();
    return false;
}

bool GLTexture::matches(GLenum format, GLsizei width, GLsizei height) const {
    return inited() && format == format_ && width == width_ && height == height_;
}

bool GLTexture::update(const uint8_t* data, GLenum format, GLsizei width, GLsizei height) {
    // Also refuses a texture that was never made or belongs to another context, since matches()
    // includes inited().
    if (!matches(format, width, height)) {
        av_log(nullptr, AV_LOG_ERROR, "GLTexture format not fit for data\n");
        return false;
    }
    bind();
    KGL_CHECK(glTexSubImage2D(target_, 0, 0, 0, width, height, format, GL_UNSIGNED_BYTE, data));
    unbind();
    return true;
}

void GLTexture::destroy() {
    // In another context the same number may name somebody else's texture, so there it is dropped
    // without a delete.
    if (inited()) KGL_CHECK(glDeleteTextures(1, &name_));
    name_ = 0;
}

void GLTexture::bind() const {
    KGL_CHECK(glBindTexture(target_, name_));
}

void GLTexture::unbind() const {
    KGL_CHECK(glBindTexture(target_, 0));
}

bool GLFenceSync::createFenceSync() {
    destroy();
    environment_ = getGlEnvuuid();
    KGL_CHECK(sync_ = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0));
    // Without a flush the fence could sit in the command queue, and a wait from elsewhere might
    // never see it signalled.
    KGL_CHECK(glFlush());
    return sync_ != nullptr;
}

// OpenGL wants nanoseconds, so 2000 microseconds become 2000000. Only an expired timeout answers
// false; a failed wait or a fence of another context counts as complete, so that callers don't
// wait forever. A true answer also gives up the fence, and later calls return true at once until a
// new one is created.
bool GLFenceSync::isSyncComplete(int64_t timeout) {
    if (sync_ && environment_ == getGlEnvuuid() &&
        glClientWaitSync(sync_, GL_SYNC_FLUSH_COMMANDS_BIT, timeout * 1000) == GL_TIMEOUT_EXPIRED) {
        return false;
    }
    destroy();
    return true;
}

void GLFenceSync::destroy() {
    if (sync_ && environment_ == getGlEnvuuid()) KGL_CHECK(glDeleteSync(sync_));
    sync_ = nullptr;
}

bool RenderTarget::init(GLenum format, GLsizei width, GLsizei height) {
    if (!needReInit(format, width, height)) return true;
    destroy();
    // The format is tested first, so an unsupported one allocates nothing. If the texture fails,
    // framebuffer_ is still 0 from destroy().
    if ((format != GL_RGB && format != GL_RGBA) || !texture_.init(format, width, height)) {
        return false;
    }
    environment_ = getGlEnvuuid();
    KGL_CHECK(glGenFramebuffers(1, &framebuffer_));
    // Attaching and checking both act on the bound framebuffer, so it stays bound until the status
    // is read.
    active();
    KGL_CHECK(glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, texture_.getTarget(),
                                     texture_.getName(), 0));
    const GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER);
    deactive();
    if (status == GL_FRAMEBUFFER_COMPLETE) return true;
    av_log(nullptr, AV_LOG_ERROR, "Framebuffer not complete, status: %d, tex = %d, target=%d\n",
           status, texture_.getName(), texture_.getTarget());
    destroy();
    return false;
}

bool RenderTarget::inited() const {
    return framebuffer_ != 0 && environment_ == getGlEnvuuid() && texture_.inited();
}

// True as well after a change of context, even if format and size are the same.
bool RenderTarget::needReInit(GLenum format, GLsizei width, GLsizei height) const {
    return !inited() || !texture_.matches(format, width, height);
}

void RenderTarget::destroy() {
    if (framebuffer_ != 0 && environment_ == getGlEnvuuid()) {
        KGL_CHECK(glDeleteFramebuffers(1, &framebuffer_));
    }
    framebuffer_ = 0;
    texture_.destroy();
}

void RenderTarget::active() const {
    KGL_CHECK(glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_));
}

void RenderTarget::deactive() const {
    KGL_CHECK(glBindFramebuffer(GL_FRAMEBUFFER, 0));
}

bool GLShader::init(const std::string& vertexShader, const std::string& fragmentShader) {
    // The sources are compared in full, so calling this before every draw costs two string
    // comparisons but no compiling.
    if (inited() && vertexShader == vertexShader_ && fragmentShader == fragmentShader_) return true;
    destroy();

    // Both are compiled even if the first fails, so the log shows the errors of both.
    const GLuint shaders[] = {loadShader(GL_VERTEX_SHADER, vertexShader),
                              loadShader(GL_FRAGMENT_SHADER, fragmentShader)};
    GLint linked = GL_FALSE;
    if (shaders[0] && shaders[1]) {
        environment_ = getGlEnvuuid();
        program_ = glCreateProgram();
        for (GLuint shader : shaders) KGL_CHECK(glAttachShader(program_, shader));
        KGL_CHECK(glLinkProgram(program_));
        KGL_CHECK(glGetProgramiv(program_, GL_LINK_STATUS, &linked));
        if (!linked) {
            av_log(nullptr, AV_LOG_ERROR, "LinkProgram error: %s\n",
                   infoLog(program_, glGetProgramiv, glGetProgramInfoLog).c_str());
        }
    }
    // OpenGL ignores the name 0 here, and a shader attached to a program lives on until that
    // program is deleted.
    for (GLuint shader : shaders) KGL_CHECK(glDeleteShader(shader));
    if (!linked) {
        destroy();
        return false;
    }
    // Remembered only after a successful link; after a failure the program is 0, so the next
    // init() tries again.
    vertexShader_ = vertexShader;
    fragmentShader_ = fragmentShader;
    return true;
}

void GLShader::destroy() {
    if (inited()) KGL_CHECK(glDeleteProgram(program_));
    program_ = 0;
    // Locations belong to one linked program and may differ in the next, even for the same names.
    locations_.clear();
}

void GLShader::setVertexAttribArray(const std::string& name, int dimension, int stride,
                                    const float* data) {
    const GLint location = getLocation(name, false);
    if (location < 0) return;
    KGL_CHECK(glEnableVertexAttribArray(location));
    KGL_CHECK(glVertexAttribPointer(location, dimension, GL_FLOAT, GL_FALSE, stride, data));
}

GLint GLShader::getLocation(const std::string& name, bool uniform) {
    if (!inited()) {
        av_log(nullptr, AV_LOG_ERROR, "program=%d is invalid\n", program_);
        return -1;
    }
    // The flag is part of the key because a uniform and an attribute are looked up separately. A
    // missing name is stored as -1, so it is logged once per program and not at every draw.
    const auto [entry, added] = locations_.try_emplace({name, uniform}, -1);
    if (added) {
        KGL_CHECK(entry->second = uniform ? glGetUniformLocation(program_, name.c_str())
                                          : glGetAttribLocation(program_, name.c_str()));
        if (entry->second < 0) {
            av_log(nullptr, AV_LOG_ERROR, "Could not locate '%s' in program\n", name.c_str());
        }
    }
    return entry->second;
}

void GLShader::active() const {
    KGL_CHECK(glUseProgram(program_));
}

void GLShader::deactive() const {
    KGL_CHECK(glUseProgram(0));
}

}  // namespace duzevuzuve
