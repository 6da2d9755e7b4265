/*
 * Passes uniform values to OpenGL, with the type picking the glUniform call and whether the
 * untyped data is read as floats or as ints.
 */
#include "kestrom/kgl/gles/GLUniform.h"

#include "kestrom/kgl/gles/GLError.h"

namespace KGL {

// The count is in whole elements, not components: with Float3 and a count of 2, six floats are
// read, so the data must hold that many.
void GLSetUniforms(GLint location, UniformType type, GLsizei count, const void* data) {
    const auto* floats = static_cast<const GLfloat*>(data);
    const auto* ints = static_cast<const GLint*>(data);
    switch (type) {
        using enum UniformType;
        case Float1:
            glUniform1fv(location, count, floats);
            break;
        case Float2:
            glUniform2fv(location, count, floats);
            break;
        case Float3:
            glUniform3fv(location, count, floats);
            break;
        case Float4:
            glUniform4fv(location, count, floats);
            break;
        case Float2x2:
            // GL_FALSE means no transposing, so matrices must come column by column.
            glUniformMatrix2fv(location, count, GL_FALSE, floats);
            break;
        case Float3x3:
            glUniformMatrix3fv(location, count, GL_FALSE, floats);
            break;
        case Float4x4:
            glUniformMatrix4fv(location, count, GL_FALSE, floats);
            break;
        case Int1:
        // Booleans are read as GLint too; an array of C++ bool would be misread and overrun.
        case Bool1:
        case Sampler:
        case Image:
        case AtomicCounter:
            glUniform1iv(location, count, ints);
            break;
        case Int2:
        case Bool2:
            glUniform2iv(location, count, ints);
            break;
        case Int3:
        case Bool3:
            glUniform3iv(location, count, ints);
            break;
        case Int4:
        case Bool4:
            glUniform4iv(location, count, ints);
            break;
        // Nothing was sent, so the error check below is skipped as well.
        default:
            return;
    }
    GLLogError("glUniform");
}

}  // namespace KGL
