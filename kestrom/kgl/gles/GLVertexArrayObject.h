#pragma once

#include <GLES3/gl32.h>

#include <span>

#include "kestrom/kgl/VertexFormat.h"

namespace KGL {

// Remembers how vertex buffers feed the vertex shader, so that drawing binds one object.
class GLVertexArrayObject {
public:
    GLVertexArrayObject();
    ~GLVertexArrayObject();
    GLVertexArrayObject(const GLVertexArrayObject&) = delete;
    GLVertexArrayObject& operator=(const GLVertexArrayObject&) = delete;

    void AddBuffer(GLuint buffer, std::span<const VertexAttribute> attributes);
    GLuint GetID() const { return id_; }

private:
    GLuint id_ = 0;
};

}  // namespace KGL
