#pragma once

#include "kestrom/kgl/CommandQueue.h"

namespace KGL {

// Immediate command buffers have done their work when they get here; recorded ones are played.
class GLCommandQueue : public CommandQueue {
public:
    using CommandQueue::CommandQueue;

    void Submit(CommandBuffer& commandBuffer) override;
    bool QueryResult(QueryHeap& heap, uint32_t firstQuery, uint32_t numQueries, void* data,
                     std::size_t dataSize) override;

    // A fence stands for everything that was drawn, whatever the timeout.
    void Submit(Fence&) override {}
    bool WaitFence(Fence& fence, uint64_t timeoutNs) override;
    void WaitIdle() override;
};

}  // namespace KGL
