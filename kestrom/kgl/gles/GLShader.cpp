/*
 * Compiles shaders from source text and reports how that went. The constructor checks the
 * descriptor, notes the vertex inputs and output names, and starts the compilation, but a compile
 * error does not throw there: callers have to ask HasErrors and can read the log with GetReport.
 */
#include "kestrom/kgl/gles/GLShader.h"

#include <algorithm>
#include <stdexcept>

#include "kestrom/kgl/Except.h"
#include "kestrom/kgl/FileUtils.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

namespace {

void validateLocations(const std::vector<VertexAttribute>& attribs) {
    // Locations up to this one pass without a query to the driver.
    constexpr uint32_t kSurelySupported = 8;
    if (attribs.empty()) return;
    const uint32_t highest = std::ranges::max(attribs, {}, &VertexAttribute::location).location;
    if (highest <= kSurelySupported) return;
    GLint maximum = 0;
    KGL_CHECK(glGetIntegerv(GL_MAX_VERTEX_ATTRIBS, &maximum));
    if (int64_t{highest} > maximum)
        throw std::invalid_argument(
            "failed build input layout, because too many vertex attributes are specified (" +
            std::to_string(highest) + " is specified, but maximum is " + std::to_string(maximum) +
            ")");
}

}  // namespace

GLShader::GLShader(RenderSystem* renderSystem, const ShaderDescriptor& desc)
    : Shader(renderSystem, desc.type) {
    const GLenum type = GLTypes::Map(desc.type);
    if (!IsShaderSourceCode(desc.sourceType))
        ThrowNotSupportedExcept("LoadBinary", "loading binary shader");
    validateLocations(desc.vertex.inputAttribs);
    // For a CodeFile the source is a path to read, otherwise it is the text itself.
    const std::string source =
        desc.sourceType == ShaderSourceType::CodeFile ? ReadFileString(desc.source) : desc.source;

    // The columns of a matrix share the location of the first.
    std::ranges::copy_if(desc.vertex.inputAttribs, std::back_inserter(vertexAttribs_),
                         [](const VertexAttribute& a) { return a.semanticIndex == 0; });
    for (const VertexAttribute& output : desc.vertex.outputAttribs)
        varyings_.push_back(output.name);

    // Created after the checks and the reading of the file: if those throw, the destructor does
    // not run, and there is no shader to leak.
    KGL_CHECK(id_ = glCreateShader(type));
    CompileGLShader(id_, source.c_str());
}

GLShader::~GLShader() {
    KGL_CHECK(glDeleteShader(id_));
}

bool GLShader::HasErrors() const {
    GLint compiled = GL_FALSE;
    KGL_CHECK(glGetShaderiv(id_, GL_COMPILE_STATUS, &compiled));
    return compiled == GL_FALSE;
}

std::string GLShader::GetReport() const {
    return ReadGLInfoLog(id_, glGetShaderiv, glGetShaderInfoLog);
}

void CompileGLShader(GLuint shader, const char* source) {
    // A null length means that the source ends at its NUL. OpenGL copies the text, so the caller
    // may drop it afterwards.
    KGL_CHECK(glShaderSource(shader, 1, &source, nullptr));
    KGL_CHECK(glCompileShader(shader));
}

// The getters are parameters because glGetProgramiv and glGetProgramInfoLog have the same
// signatures, so a program's log can be read as well.
std::string ReadGLInfoLog(GLuint object, decltype(&glGetShaderiv) getParameter,
                          decltype(&glGetShaderInfoLog) getLog) {
    GLint length = 0;  // with the final NUL
    KGL_CHECK(getParameter(object, GL_INFO_LOG_LENGTH, &length));
    if (length < 1) return {};
    std::string log(std::size_t(length), '\0');
    GLsizei written = 0;
    KGL_CHECK(getLog(object, length, &written, log.data()));
    // Drops the final NUL: for a log of "abc" the length is 4 and written is 3.
    log.resize(std::size_t(written));
    return log;
}

}  // namespace KGL
