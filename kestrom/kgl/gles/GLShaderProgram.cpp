/*
 * Builds and links an OpenGL program from the shaders of a descriptor, then answers questions
 * about it. All that the link depends on comes first: attached stages, attribute locations,
 * captured varyings. Resource slots are program state set after the link, so BindResourceSlots can
 * remember the layout it applied last and skip repeats.
 */
#include "kestrom/kgl/gles/GLShaderProgram.h"

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLShader.h"
#include "kestrom/kgl/gles/GLStateManager.h"

namespace KGL {

namespace {

// OpenGL ES links no program without a fragment shader.
void attachNullFragmentShader(GLuint program) {
    GLuint shader = 0;
    KGL_CHECK(shader = glCreateShader(GL_FRAGMENT_SHADER));
    CompileGLShader(shader, "#version 300 es\nvoid main() {}\n");
    KGL_CHECK(glAttachShader(program, shader));
    KGL_CHECK(glDeleteShader(shader));  // goes with the program
}

// The strings need to live only until the call returns, as OpenGL copies them. Interleaved capture
// puts the varyings of a vertex one after another into a single buffer.
void captureVaryings(GLuint program, const std::vector<std::string>& varyings) {
    if (varyings.empty()) return;
    std::vector<const char*> names;
    for (const std::string& varying : varyings) names.push_back(varying.c_str());
    KGL_CHECK(glTransformFeedbackVaryings(program, GLsizei(names.size()), names.data(),
                                          GL_INTERLEAVED_ATTRIBS));
}

}  // namespace

GLShaderProgram::GLShaderProgram(RenderSystem* renderSystem, const ShaderProgramDescriptor& desc)
    : ShaderProgram(renderSystem) {
    KGL_CHECK(id_ = glCreateProgram());
    for (const Shader* shader :
         {desc.vertexShader, desc.tessControlShader, desc.tessEvaluationShader, desc.geometryShader,
          desc.fragmentShader, desc.computeShader})
        Attach(shader);
    if (!desc.fragmentShader) attachNullFragmentShader(id_);

    // Attribute locations count from the next link on; binding them after glLinkProgram would
    // leave this program as it is.
    if (const auto* vertexShader = static_cast<const GLShader*>(desc.vertexShader)) {
        for (const VertexAttribute& attrib : vertexShader->GetVertexAttribs())
            KGL_CHECK(glBindAttribLocation(id_, attrib.location, attrib.name.c_str()));
    }
    const Shader* last = desc.geometryShader ? desc.geometryShader : desc.vertexShader;
    if (last) captureVaryings(id_, static_cast<const GLShader*>(last)->GetVaryings());
    KGL_CHECK(glLinkProgram(id_));
}

GLShaderProgram::~GLShaderProgram() {
    KGL_CHECK(glDeleteProgram(id_));
    // The manager may still hold this name as the current program. Unless it forgets it, binding a
    // new program that got the same name would be skipped.
    if (GLStateManager* manager = GLStateManager::Get()) manager->NotifyShaderProgramRelease(id_);
}

void GLShaderProgram::Attach(const Shader* shader) {
    if (shader) KGL_CHECK(glAttachShader(id_, static_cast<const GLShader*>(shader)->GetID()));
}

bool GLShaderProgram::HasErrors() const {
    // Stays GL_FALSE when the query fails, which then counts as an error.
    GLint linked = GL_FALSE;
    KGL_CHECK(glGetProgramiv(id_, GL_LINK_STATUS, &linked));
    return linked == GL_FALSE;
}

std::string GLShaderProgram::GetReport() const {
    return ReadGLInfoLog(id_, glGetProgramiv, glGetProgramInfoLog);
}

int32_t GLShaderProgram::FindUniformLocation(const char* name) const {
    GLint location = -1;
    KGL_CHECK(location = glGetUniformLocation(id_, name));
    return location;
}

void GLShaderProgram::BindResourceSlots(
    const std::shared_ptr<const GLShaderBindingLayout>& layout) const {
    if (layout == appliedLayout_) return;
    layout->BindResourceSlots(id_);
    appliedLayout_ = layout;
}

}  // namespace KGL
