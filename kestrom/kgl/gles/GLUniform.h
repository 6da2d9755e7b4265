#pragma once

#include <GLES3/gl32.h>

#include "kestrom/kgl/UniformType.h"

namespace KGL {

// Sets `count` elements of a uniform of the current program. Types that the back end can't upload
// are passed over.
void GLSetUniforms(GLint location, UniformType type, GLsizei count, const void* data);

}  // namespace KGL
