/*
 * Holds a row of OpenGL queries of one type that live as long as the heap; Begin picks one by
 * index, and End closes the one that is running.
 */
#pragma once

#include <GLES3/gl32.h>

#include <vector>

#include "kestrom/kgl/QueryHeap.h"

namespace KGL {

class GLQueryHeap : public QueryHeap {
public:
    GLQueryHeap(RenderSystem* renderSystem, const QueryHeapDescriptor& desc);
    ~GLQueryHeap() override;

    void Begin(uint32_t query) const;
    void End() const;
    const std::vector<GLuint>& GetIDs() const { return ids_; }

private:
    std::vector<GLuint> ids_;
};

}  // namespace KGL
