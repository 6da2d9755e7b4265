#pragma once

#include <cstdint>

namespace KGL {

// What a buffer or texture may be bound as.
struct BindFlags {
    enum : uint64_t {
        VertexBuffer = 0x1,
        IndexBuffer = 0x2,
        ConstantBuffer = 0x4,
        StreamOutputBuffer = 0x8,
        IndirectBuffer = 0x10,
        Sampled = 0x20,
        Storage = 0x40,
        ColorAttachment = 0x80,
        DepthStencilAttachment = 0x100,
        CombinedTextureSampler = 0x200,
        CopySrc = 0x400,
        CopyDst = 0x800,
    };
};

struct MiscFlags {
    enum : uint64_t {
        DynamicUsage = 0x1,  // the buffer is rewritten often
        FixedSamples = 0x2,
        GenerateMips = 0x4,
        NoInitialData = 0x8,  // the content is undefined until it is drawn
        Counter = 0x10,
    };
};

struct StageFlags {
    enum : uint64_t {
        VertexStage = 0x1,
        TessControlStage = 0x2,
        TessEvaluationStage = 0x4,
        GeometryStage = 0x8,
        FragmentStage = 0x10,
        ComputeStage = 0x20,
        AllStages = 0x3F,
    };
};

struct ClearFlags {
    enum : uint32_t {
        Color = 0x1,
        Depth = 0x2,
        Stencil = 0x4,
        DepthStencil = Depth | Stencil,
        All = Color | DepthStencil,
    };
};

enum class CPUAccess : uint32_t { ReadOnly, WriteOnly, ReadWrite };

}  // namespace KGL
