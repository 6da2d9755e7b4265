#pragma once

#include "kestrom/graphics/KGLShaderProgram.h"
#include "kestrom/graphics/KGLVertexBuffer.h"
#include "kestrom/kgl/CommandBuffer.h"

namespace duzevuzuve {

// What draws itself with somebody else's painter, such as a decoded picture of several planes.
class KGLDrawCallback {
public:
    virtual ~KGLDrawCallback() = default;

    // A mesh of its own, or null for the painter's.
    virtual KGLVertexBuffer* getVertexBuffer(KGL::CommandBuffer* commands) { return nullptr; }
    // Binds its textures to the slots from firstSlot on before the draw, unbinds them after it.
    virtual void bindTextures(KGL::CommandBuffer* commands, KGLShaderProgram* program,
                              int firstSlot, bool bind) = 0;
    virtual void setUniforms(KGL::CommandBuffer* commands, KGLShaderProgram* program) {}
};

}  // namespace duzevuzuve
