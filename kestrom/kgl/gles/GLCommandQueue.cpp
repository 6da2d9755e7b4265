/*
 * Plays recorded command buffers on the current OpenGL context, reads query results back, and
 * waits by finishing everything the context has been given.
 */
#include "kestrom/kgl/gles/GLCommandQueue.h"

#include <algorithm>

#include "kestrom/kgl/gles/GLDeferredCommandBuffer.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLQueryHeap.h"

namespace KGL {

void GLCommandQueue::Submit(CommandBuffer& commandBuffer) {
    if (const auto* recorded = dynamic_cast<GLDeferredCommandBuffer*>(&commandBuffer))
        recorded->Play();
}

// Doesn't wait: one unfinished query makes the call return false. Results are gathered first, so
// data stays untouched on failure.
bool GLCommandQueue::QueryResult(QueryHeap& heap, uint32_t firstQuery, uint32_t numQueries,
                                 void* data, std::size_t dataSize) {
    if (numQueries == 0) return dataSize == 0;
    const auto& ids = static_cast<GLQueryHeap&>(heap).GetIDs();
    std::vector<GLuint> results(numQueries);
    for (uint32_t i = 0; i < numQueries; ++i) {
        const GLuint id = ids.at(firstQuery + i);
        GLuint available = GL_FALSE;
        KGL_CHECK(glGetQueryObjectuiv(id, GL_QUERY_RESULT_AVAILABLE, &available));
        if (!available) return false;
        KGL_CHECK(glGetQueryObjectuiv(id, GL_QUERY_RESULT, &results[i]));
    }
    // The buffer size picks the element width: for 4 queries, 16 bytes mean 32-bit values, 32
    // bytes mean 64-bit ones, and other sizes fail.
    if (dataSize == numQueries * sizeof(uint32_t))
        std::ranges::copy(results, static_cast<uint32_t*>(data));
    else if (dataSize == numQueries * sizeof(uint64_t))
        std::ranges::copy(results, static_cast<uint64_t*>(data));
    else
        return false;
    return true;
}

bool GLCommandQueue::WaitFence(Fence&, uint64_t) {
    WaitIdle();
    return true;
}

void GLCommandQueue::WaitIdle() {
    KGL_CHECK(glFinish());
}

}  // namespace KGL
