/*
 * Describes a group of GPU queries of one type and keeps that type readable, while the counters
 * themselves are left to derived classes.
 */
#pragma once

#include "kestrom/kgl/RenderSystemChild.h"

namespace KGL {

enum class QueryType : uint32_t {
    SamplesPassed,
    AnySamplesPassed,
    AnySamplesPassedConservative,
    TimeElapsed,
    StreamOutPrimitivesWritten,
};

struct QueryHeapDescriptor {
    QueryType type = QueryType::SamplesPassed;
    // The heap class below stores the type but not this number.
    uint32_t numQueries = 1;
};

// Counters that the GPU fills while it draws.
class QueryHeap : public Numbered<QueryHeap, kQueryHeap> {
public:
    QueryHeap(RenderSystem* renderSystem, QueryType type) : Numbered(renderSystem), type_(type) {}
    QueryType GetType() const { return type_; }

private:
    QueryType type_;
};

}  // namespace KGL
