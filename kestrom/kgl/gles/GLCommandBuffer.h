#pragma once

#include "kestrom/kgl/CommandBuffer.h"

namespace KGL {

// The commands that do nothing here, because OpenGL ES 3.0 lacks them or needs no call for them. A
// recording buffer refuses some, so that the mistake shows where it is made.
class GLCommandBuffer : public CommandBuffer {
public:
    using CommandBuffer::CommandBuffer;

    void End() override {}
    void EndRenderPass() override {}

    void DrawIndexed(uint32_t, uint32_t, int32_t) override {}
    void DrawInstanced(uint32_t, uint32_t, uint32_t, uint32_t) override {}
    void DrawIndexedInstanced(uint32_t, uint32_t, uint32_t, int32_t) override {}
    void DrawIndexedInstanced(uint32_t, uint32_t, uint32_t, int32_t, uint32_t) override {}
    void DrawIndirect(Buffer&, uint64_t) override {}
    void DrawIndirect(Buffer&, uint64_t, uint32_t, uint32_t) override {}
    void DrawIndexedIndirect(Buffer&, uint64_t) override {}
    void DrawIndexedIndirect(Buffer&, uint64_t, uint32_t, uint32_t) override {}
    void Dispatch(uint32_t, uint32_t, uint32_t) override {}
    void DispatchIndirect(Buffer&, uint64_t) override {}
    void BeginRenderCondition(QueryHeap&, uint32_t, RenderConditionMode) override {}
    void EndRenderCondition() override {}

    void PushDebugGroup(const char*) override {}
    void PopDebugGroup() override {}
};

}  // namespace KGL
