#pragma once

#include <string>
#include <vector>

#include "kestrom/kgl/Format.h"

namespace KGL {

// A value that the pipeline itself supplies or takes.
enum class SystemValue : uint32_t {
    Undefined,
    ClipDistance,
    Color,
    CullDistance,
    Depth,
    DepthGreater,
    DepthLess,
    FrontFacing,
    InstanceID,
    Position,
    PrimitiveID,
    RenderTargetIndex,
    SampleMask,
    SampleID,
    Stencil,
    VertexID,
    ViewportIndex,
};

// One input of a vertex shader and where it lies in the vertex buffer.
struct VertexAttribute {
    std::string name;
    Format format = Format::RGBA32Float;
    uint32_t location = 0;
    uint32_t semanticIndex = 0;  // column of a matrix
    SystemValue systemValue = SystemValue::Undefined;
    uint32_t slot = 0;             // vertex buffer it is read from
    uint32_t offset = 0;           // bytes from the start of a vertex
    uint32_t stride = 0;           // bytes per vertex
    uint32_t instanceDivisor = 0;  // 0: a new value for each vertex

    VertexAttribute() = default;
    VertexAttribute(std::string name, Format format, uint32_t location = 0,
                    uint32_t instanceDivisor = 0, SystemValue systemValue = SystemValue::Undefined);
    VertexAttribute(std::string name, uint32_t semanticIndex, Format format, uint32_t location,
                    uint32_t instanceDivisor = 0);
    VertexAttribute(std::string name, Format format, uint32_t location, uint32_t offset,
                    uint32_t stride, uint32_t slot = 0, uint32_t instanceDivisor = 0);
    VertexAttribute(std::string name, uint32_t semanticIndex, Format format, uint32_t location,
                    uint32_t offset, uint32_t stride, uint32_t slot = 0,
                    uint32_t instanceDivisor = 0);

    uint32_t GetSize() const;  // bytes; 0 when no vertex may carry the format
    bool operator==(const VertexAttribute&) const = default;
};

struct FragmentAttribute {
    std::string name;
    Format format = Format::RGBA32Float;
    uint32_t location = 0;
    SystemValue systemValue = SystemValue::Undefined;
};

// The attributes of one vertex. Appended in order, they take the next location and offset.
struct VertexFormat {
    static constexpr uint32_t kAppendOffset = 0xFFFFFFFF;

    std::vector<VertexAttribute> attributes;

    void AppendAttribute(const VertexAttribute& attribute, bool customLocation = false,
                         uint32_t offset = kAppendOffset);

    uint32_t GetStride() const;
    uint32_t GetStride(uint32_t slot) const;
    void SetStride(uint32_t stride);
    void SetStride(uint32_t stride, uint32_t slot);
    void SetSlot(uint32_t slot);
};

}  // namespace KGL
