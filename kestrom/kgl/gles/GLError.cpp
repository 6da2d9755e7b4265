/*
 * Gives names to OpenGL codes for messages, reads version strings, and reports procedures that
 * OpenGL ES lacks. The names come from three small tables, searched from front to back. Which
 * tables are searched, and what an unknown code gives, differs between the two lookup functions.
 */
#include "kestrom/kgl/gles/GLError.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <span>
#include <stdexcept>

#include "kestrom/core/PlainText.h"

namespace KGL {

namespace {

struct CodeName {
    GLenum code;
    const char* name;
};

// The # operator takes the argument before it is expanded, so the text is the constant's name and
// not its number.
#define NAMED(code) \
    CodeName {      \
        code, #code \
    }

constexpr CodeName kErrors[] = {
    NAMED(GL_INVALID_ENUM),
    NAMED(GL_INVALID_VALUE),
    NAMED(GL_INVALID_OPERATION),
    NAMED(GL_OUT_OF_MEMORY),
    NAMED(GL_INVALID_FRAMEBUFFER_OPERATION),
    NAMED(GL_FRAMEBUFFER_INCOMPLETE_ATTACHMENT),
    NAMED(GL_FRAMEBUFFER_INCOMPLETE_MISSING_ATTACHMENT),
    NAMED(GL_FRAMEBUFFER_UNSUPPORTED),
};
constexpr CodeName kStatuses[] = {
    NAMED(GL_NO_ERROR),
    NAMED(GL_FRAMEBUFFER_UNDEFINED),
    NAMED(GL_FRAMEBUFFER_INCOMPLETE_MULTISAMPLE),
};
constexpr CodeName kEnums[] = {
    NAMED(GL_TEXTURE_2D), NAMED(GL_UNSIGNED_BYTE), NAMED(GL_TEXTURE), NAMED(GL_RGB),
    NAMED(GL_RGBA),       NAMED(GL_LUMINANCE),     NAMED(GL_RG),      NAMED(GL_RENDERBUFFER),
};

#undef NAMED

const char* find(std::span<const CodeName> names, GLenum code) {
    const auto found = std::ranges::find(names, code, &CodeName::code);
    return found == names.end() ? nullptr : found->name;
}

}  // namespace

// Doesn't return null, so the result can go straight into a message. Status codes outside the
// error table count as unknown.
const char* kglGLEnumName(unsigned int code) {
    if (const char* name = find(kErrors, code)) return name;
    const char* name = find(kEnums, code);
    return name ? name : "<GLenum?>";
}

// Returns null for a code in neither table, which callers must handle.
const char* GLErrorToStr(unsigned int status) {
    const char* name = find(kErrors, status);
    return name ? name : find(kStatuses, status);
}

void GLThrowIfFailed(unsigned int status, unsigned int required, const char* info) {
    if (status == required) return;
    const char* name = GLErrorToStr(status);
    const std::string message = std::string(info ? info : "OpenGL operation failed") +
                                " (error code = " + (name ? name : "0x" + ToHex(status)) + ")";
    Log::kgl_log(16, "%s", message.c_str());
}

// Expects the number at the very start: "3.2 x" gives 3 and 2, while "OpenGL ES 3.2", "3" and "3."
// fail. Numbers too large for an int fail too. The outputs are written only on success.
bool GLParseVersionString(const unsigned char* text, int& major, int& minor) {
    if (!text) return false;
    const char* begin = reinterpret_cast<const char*>(text);
    const char* end = begin + std::strlen(begin);
    int parsedMajor = 0, parsedMinor = 0;
    const auto [dot, majorError] = std::from_chars(begin, end, parsedMajor);
    // from_chars accepts a minus sign, hence the extra test. An empty string has already failed by
    // then.
    if (majorError != std::errc() || *begin == '-' || dot == end || *dot != '.') return false;
    const auto [rest, minorError] = std::from_chars(dot + 1, end, parsedMinor);
    if (minorError != std::errc() || dot[1] == '-') return false;
    major = parsedMajor;
    minor = parsedMinor;
    return true;
}

void ErrUnsupportedGLProc(const char* name) {
    throw std::runtime_error(std::string("illegal use of unsupported OpenGLES procedure: ") + name);
}

std::string ToHex(unsigned int value) {
    return plain::toUpper(plain::toHex(value, 8));
}

}  // namespace KGL
