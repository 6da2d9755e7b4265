#pragma once

#include <GLES3/gl32.h>

#include <string>

#include "kestrom/kgl/Log.h"

// Makes one OpenGL call. An error it leaves is logged with the text of the call, and work goes on.
#define KGL_CHECK(...)                   \
    do {                                 \
        __VA_ARGS__;                     \
        ::KGL::GLLogError(#__VA_ARGS__); \
    } while (0)

namespace KGL {

// The name of an OpenGL code for log lines; "<GLenum?>" for codes that don't turn up there.
const char* kglGLEnumName(unsigned int code);

// The name of an error code or framebuffer status, null for other codes.
const char* GLErrorToStr(unsigned int status);

inline void GLLogError(const char* call) {
    if (const GLenum error = glGetError()) [[unlikely]]
        Log::kgl_log(16, "%s; GL error 0x%x: %s", call, error, kglGLEnumName(error));
}

// Logs a status that is not the required one; the caller goes on either way.
void GLThrowIfFailed(unsigned int status, unsigned int required, const char* info);

// Reads "3.2 Mesa" as 3 and 2. False, leaving both numbers alone, when the text starts otherwise.
bool GLParseVersionString(const unsigned char* text, int& major, int& minor);

// For commands that OpenGL ES 3.0 lacks.
[[noreturn]] void ErrUnsupportedGLProc(const char* name);

std::string ToHex(unsigned int value);  // 8 upper-case digits

}  // namespace KGL
