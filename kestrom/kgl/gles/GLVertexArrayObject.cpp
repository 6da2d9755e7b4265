/*
 * Records vertex attribute layouts in an OpenGL vertex array that is created and deleted with the
 * object. AddBuffer binds the array and one buffer, then describes the attributes that read from
 * it; a further call with another buffer adds to the same array.
 */
#include "kestrom/kgl/gles/GLVertexArrayObject.h"

#include "kestrom/kgl/Except.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLStateManager.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

namespace {

void buildVertexAttribute(const VertexAttribute& attribute) {
    const FormatAttributes& format = GetFormatAttribs(attribute.format);
    if (!(format.flags & FormatFlags::SupportsVertex))
        ThrowNotSupportedExcept("BuildVertexAttribute", "specified vertex attribute");
    const bool normalized = format.flags & FormatFlags::IsNormalized;
    // glVertexAttribPointer hands the shader floats, so integer formats pass just when normalized:
    // an unsigned byte of 255 then arrives as 1.0.
    if (!normalized && !IsFloatFormat(attribute.format))
        ThrowNotSupportedExcept("BuildVertexAttribute", "integral vertex attributes");

    const GLuint location = attribute.location;
    KGL_CHECK(glEnableVertexAttribArray(location));
    if (attribute.instanceDivisor != 0)
        KGL_CHECK(glVertexAttribDivisor(location, attribute.instanceDivisor));
    // With a buffer bound, this argument is a byte offset into it rather than an address.
    const auto* offset = reinterpret_cast<const void*>(uintptr_t{attribute.offset});
    KGL_CHECK(glVertexAttribPointer(location, format.components, GLTypes::Map(format.dataType),
                                    normalized, GLsizei(attribute.stride), offset));
}

}  // namespace

GLVertexArrayObject::GLVertexArrayObject() {
    KGL_CHECK(glGenVertexArrays(1, &id_));
}

GLVertexArrayObject::~GLVertexArrayObject() {
    GLStateManager::DeleteVertexArray(id_);
}

void GLVertexArrayObject::AddBuffer(GLuint buffer, std::span<const VertexAttribute> attributes) {
    GLStateManager& manager = *GLStateManager::Get();
    manager.BindVertexArray(id_);
    // Must come before the attributes, because glVertexAttribPointer stores whichever buffer is
    // bound at that moment.
    manager.BindBuffer(GLBufferTarget::Array, buffer);
    for (const VertexAttribute& attribute : attributes) buildVertexAttribute(attribute);
    manager.BindVertexArray(0);
}

}  // namespace KGL
