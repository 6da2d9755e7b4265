#pragma once

#include "kestrom/kgl/CommandBuffer.h"
#include "kestrom/kgl/Fence.h"

namespace KGL {

// Hands command buffers to the GPU and tells what became of them.
class CommandQueue : public Numbered<CommandQueue, kCommandQueue> {
public:
    using Numbered::Numbered;

    virtual void Submit(CommandBuffer& commandBuffer) = 0;
    // False while results are missing; ask again later. The size picks 32 or 64 bits a result.
    virtual bool QueryResult(QueryHeap& heap, uint32_t firstQuery, uint32_t numQueries, void* data,
                             std::size_t dataSize) = 0;

    virtual void Submit(Fence& fence) = 0;
    virtual bool WaitFence(Fence& fence, uint64_t timeoutNs) = 0;
    virtual void WaitIdle() = 0;
};

}  // namespace KGL
