#pragma once

#include <GLES3/gl32.h>

#include <map>
#include <memory>
#include <string>

#include "kestrom/kgl/gles/GLError.h"

// For code that talks to OpenGL itself. The engine draws through KGL and needs none of it. Objects
// remember the context they were made in: in another one, such as after the preview's window was
// replaced, they count as not made, and making them again simply forgets the old name.
namespace duzevuzuve {

// Names the context of the calling thread's graphic; 0 without one.
int64_t getGlEnvuuid();

// Clears an error that other code left, so that nobody is blamed for it later.
void doGlBarrier();

// 0 when the source doesn't compile.
GLuint loadShader(GLenum type, const std::string& source);

class GLTexture {
public:
    explicit GLTexture(GLenum target = GL_TEXTURE_2D) : target_(target) {}
    ~GLTexture() { destroy(); }
    GLTexture(const GLTexture&) = delete;
    GLTexture& operator=(const GLTexture&) = delete;

    // The format is that of both texture and pixels. Sides may be up to 3840.
    bool init(GLenum format, GLsizei width, GLsizei height);
    // Takes pixels of exactly the texture's format and size.
    bool update(const uint8_t* data, GLenum format, GLsizei width, GLsizei height);
    bool inited() const { return name_ != 0 && environment_ == getGlEnvuuid(); }
    bool matches(GLenum format, GLsizei width, GLsizei height) const;
    void destroy();

    void bind() const;
    void unbind() const;
    GLuint getName() const { return name_; }
    GLenum getTarget() const { return target_; }

private:
    int64_t environment_ = 0;
    GLuint name_ = 0;
    const GLenum target_;
    GLenum format_ = 0;
    GLsizei width_ = 0;
    GLsizei height_ = 0;
};

class GLFenceSync {
public:
    ~GLFenceSync() { destroy(); }

    bool createFenceSync();
    // Waits up to that many microseconds. Without a fence there is nothing to wait for.
    bool isSyncComplete(int64_t timeout);
    void destroy();

private:
    int64_t environment_ = 0;
    GLsync sync_ = nullptr;
};

// A framebuffer with one colour texture.
class RenderTarget {
public:
    ~RenderTarget() { destroy(); }

    bool init(GLenum format, GLsizei width, GLsizei height);  // GL_RGB or GL_RGBA
    bool inited() const;
    bool needReInit(GLenum format, GLsizei width, GLsizei height) const;
    void destroy();

    void active() const;
    void deactive() const;
    GLTexture& getTexture() { return texture_; }

private:
    int64_t environment_ = 0;
    GLuint framebuffer_ = 0;
    GLTexture texture_;
};

class GLShader {
public:
    ~GLShader() { destroy(); }

    // Does nothing when it already runs these sources.
    bool init(const std::string& vertexShader, const std::string& fragmentShader);
    bool inited() const { return program_ != 0 && environment_ == getGlEnvuuid(); }
    void destroy();

    void active() const;
    void deactive() const;

    // Of the active program. Names that it lacks are skipped.
    void setInt(const std::string& name, int value) { set(glUniform1i, name, value); }
    void setFloat(const std::string& name, float value) { set(glUniform1f, name, value); }
    void setFloatv2(const std::string& name, const float* v) { set(glUniform2fv, name, 1, v); }
    void setFloatv3(const std::string& name, const float* v) { set(glUniform3fv, name, 1, v); }
    void setFloatv4(const std::string& name, const float* v) { set(glUniform4fv, name, 1, v); }
    void setMatrix3(const std::string& name, const float* columns) {
        set(glUniformMatrix3fv, name, 1, GL_FALSE, columns);
    }
    void setMatrix4(const std::string& name, const float* columns) {
        set(glUniformMatrix4fv, name, 1, GL_FALSE, columns);
    }
    // The stride is in bytes, 0 for packed vertices; the data must outlive the draw.
    void setVertexAttribArray(const std::string& name, int dimension, int stride,
                              const float* data);

    // -1 when the program has no such name; asked of OpenGL once.
    GLint getLocation(const std::string& name, bool uniform);

private:
    template <class SetUniform, class... Value>
    void set(SetUniform setUniform, const std::string& name, Value... value) {
        const GLint location = getLocation(name, true);
        if (location >= 0) KGL_CHECK(setUniform(location, value...));
    }

    int64_t environment_ = 0;
    GLuint program_ = 0;
    std::string vertexShader_;
    std::string fragmentShader_;
    std::map<std::pair<std::string, bool>, GLint> locations_;
};

}  // namespace duzevuzuve
