/*
 * Describes a graphics or compute pipeline as plain values that a caller fills in and hands to
 * RenderSystem::CreatePipelineState. The graphics descriptor gathers the smaller records for
 * depth, stencil, rasterizer and blending, whose defaults draw filled triangles with no culling,
 * depth test, stencil test or blending. The functions at the end derive facts from these values,
 * such as whether a stencil reference is part of the pipeline or set separately.
 */
#pragma once

#include <array>
#include <vector>

#include "kestrom/kgl/CompareOp.h"
#include "kestrom/kgl/Geometry.h"
#include "kestrom/kgl/PipelineLayout.h"
#include "kestrom/kgl/RenderPass.h"
#include "kestrom/kgl/ShaderProgram.h"

namespace KGL {

// The order matters: a range check on the numeric values recognizes patches, so nothing else may
// be placed between Patches1 and Patches32.
enum class PrimitiveTopology : uint32_t {
    PointList,
    LineList,
    LineStrip,
    LineLoop,
    LineListAdjacency,
    LineStripAdjacency,
    TriangleList,
    TriangleStrip,
    TriangleFan,
    TriangleListAdjacency,
    TriangleStripAdjacency,
    Patches1,  // up to Patches32, by the number of control points
    // The sizes in between have no names of their own and are reached by arithmetic: a patch of 4
    // control points is Patches1 + 3.
    Patches32 = Patches1 + 31,
};

enum class StencilOp : uint32_t {
    Keep,
    Zero,
    Replace,
    IncClamp,
    DecClamp,
    Invert,
    IncWrap,
    DecWrap
};
enum class StencilFace : uint32_t { FrontAndBack, Front, Back };

enum class BlendOp : uint32_t {
    Zero,
    One,
    SrcColor,
    InvSrcColor,
    SrcAlpha,
    InvSrcAlpha,
    DstColor,
    InvDstColor,
    DstAlpha,
    InvDstAlpha,
    SrcAlphaSaturate,
    BlendFactor,
    InvBlendFactor,
};

enum class BlendArithmetic : uint32_t { Add, Subtract, RevSubtract, Min, Max };
enum class PolygonMode : uint32_t { Fill, Wireframe, Points };
enum class CullMode : uint32_t { Disabled, Front, Back };

struct DepthDescriptor {
    bool testEnabled = false;
    bool writeEnabled = false;
    CompareOp compareOp = CompareOp::Less;

    bool operator==(const DepthDescriptor&) const = default;
};

struct StencilFaceDescriptor {
    StencilOp stencilFailOp = StencilOp::Keep;
    StencilOp depthFailOp = StencilOp::Keep;
    StencilOp depthPassOp = StencilOp::Keep;
    CompareOp compareOp = CompareOp::AlwaysPass;
    uint32_t readMask = 0xFFFFFFFF;
    uint32_t writeMask = 0xFFFFFFFF;
    // Each face has its own value, which IsStaticStencilRefEnabled reports as in use while the
    // test is on and referenceDynamic is off.
    uint32_t reference = 0;
};

struct StencilDescriptor {
    bool testEnabled = false;
    bool referenceDynamic = false;  // set by SetStencilReference instead
    StencilFaceDescriptor front;
    StencilFaceDescriptor back;
};

struct DepthBiasDescriptor {
    float constantFactor = 0;
    float slopeFactor = 0;
    float clamp = 0;
};

struct RasterizerDescriptor {
    PolygonMode polygonMode = PolygonMode::Fill;
    CullMode cullMode = CullMode::Disabled;
    DepthBiasDescriptor depthBias;
    bool frontCCW = false;
    bool discardEnabled = false;
    bool depthClampEnabled = false;
    bool scissorTestEnabled = false;
    bool multiSampleEnabled = false;
    bool antiAliasedLineEnabled = false;
    bool conservativeRasterization = false;
    float lineWidth = 1;
};

// Once blending is enabled, the defaults mix by source alpha: at alpha 0.25 a source of 1 over a
// stored 0 gives 0.25 * 1 + 0.75 * 0 = 0.25.
struct BlendTargetDescriptor {
    bool blendEnabled = false;
    BlendOp srcColor = BlendOp::SrcAlpha;
    BlendOp dstColor = BlendOp::InvSrcAlpha;
    BlendArithmetic colorArithmetic = BlendArithmetic::Add;
    BlendOp srcAlpha = BlendOp::SrcAlpha;
    BlendOp dstAlpha = BlendOp::InvSrcAlpha;
    BlendArithmetic alphaArithmetic = BlendArithmetic::Add;
    Color<bool, 4> colorMask{true, true, true, true};  // channels that are written

    bool operator==(const BlendTargetDescriptor&) const = default;
};

struct BlendDescriptor {
    bool alphaToCoverageEnabled = false;
    bool independentBlendEnabled = false;  // else every attachment blends like the first
    uint32_t sampleMask = 0xFFFFFFFF;
    Color<float, 4> blendFactor;
    bool blendFactorDynamic = false;  // set by SetBlendFactor instead
    // The array has kMaxColorAttachments entries however few the pass uses; entries left alone
    // keep blending off.
    std::array<BlendTargetDescriptor, kMaxColorAttachments> targets;
};

// The three pointers are borrowed: the descriptor neither owns nor releases what they point to, so
// those objects must outlive its use.
struct GraphicsPipelineDescriptor {
    const PipelineLayout* pipelineLayout = nullptr;
    const ShaderProgram* shaderProgram = nullptr;
    const RenderPass* renderPass = nullptr;
    PrimitiveTopology primitiveTopology = PrimitiveTopology::TriangleList;
    std::vector<Viewport> viewports;  // fixed in the pipeline when given
    std::vector<Scissor> scissors;
    DepthDescriptor depth;
    StencilDescriptor stencil;
    RasterizerDescriptor rasterizer;
    BlendDescriptor blend;
};

struct ComputePipelineDescriptor {
    const PipelineLayout* pipelineLayout = nullptr;
    const ShaderProgram* shaderProgram = nullptr;
};

bool IsPrimitiveTopologyStrip(PrimitiveTopology topology);
bool IsPrimitiveTopologyPatches(PrimitiveTopology topology);
uint32_t GetPrimitiveTopologyPatchSize(PrimitiveTopology topology);  // 0: no patches
bool IsStaticStencilRefEnabled(const StencilDescriptor& desc);
bool IsStaticBlendFactorEnabled(const BlendDescriptor& desc);

}  // namespace KGL
