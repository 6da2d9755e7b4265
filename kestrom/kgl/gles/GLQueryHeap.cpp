/*
 * Makes one OpenGL query object for each query of the heap and starts and stops them. The heap has
 * a single type, and queryTarget turns it into the target that Begin and End must both name for a
 * query to be closed properly.
 */
#include "kestrom/kgl/gles/GLQueryHeap.h"

#include "kestrom/kgl/gles/GLError.h"

namespace KGL {

namespace {

// 0, which OpenGL refuses, for what OpenGL ES can't count.
GLenum queryTarget(QueryType type) {
    switch (type) {
        case QueryType::AnySamplesPassed:
            return GL_ANY_SAMPLES_PASSED;
        case QueryType::AnySamplesPassedConservative:
            return GL_ANY_SAMPLES_PASSED_CONSERVATIVE;
        case QueryType::StreamOutPrimitivesWritten:
            return GL_TRANSFORM_FEEDBACK_PRIMITIVES_WRITTEN;
        default:
            return 0;
    }
}

}  // namespace

GLQueryHeap::GLQueryHeap(RenderSystem* renderSystem, const QueryHeapDescriptor& desc)
    : QueryHeap(renderSystem, desc.type), ids_(desc.numQueries) {
    KGL_CHECK(glGenQueries(GLsizei(ids_.size()), ids_.data()));
}

GLQueryHeap::~GLQueryHeap() {
    KGL_CHECK(glDeleteQueries(GLsizei(ids_.size()), ids_.data()));
}

void GLQueryHeap::Begin(uint32_t query) const {
    // The index counts from 0 and must be below the descriptor's numQueries.
    KGL_CHECK(glBeginQuery(queryTarget(GetType()), ids_[query]));
}

void GLQueryHeap::End() const {
    KGL_CHECK(glEndQuery(queryTarget(GetType())));
}

}  // namespace KGL
