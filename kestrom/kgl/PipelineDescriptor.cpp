/*
 * Reads from a pipeline descriptor, without changing it, what kind of primitives it draws and
 * whether its stencil reference and blend factor are both in use and fixed in the pipeline.
 */
#include "kestrom/kgl/PipelineDescriptor.h"

#include <algorithm>
#include <span>

namespace KGL {

bool IsPrimitiveTopologyStrip(PrimitiveTopology topology) {
    return topology == PrimitiveTopology::LineStrip ||
           topology == PrimitiveTopology::LineStripAdjacency ||
           topology == PrimitiveTopology::TriangleStrip ||
           topology == PrimitiveTopology::TriangleStripAdjacency;
}

bool IsPrimitiveTopologyPatches(PrimitiveTopology topology) {
    return topology >= PrimitiveTopology::Patches1 && topology <= PrimitiveTopology::Patches32;
}

uint32_t GetPrimitiveTopologyPatchSize(PrimitiveTopology topology) {
    if (!IsPrimitiveTopologyPatches(topology)) return 0;
    // The patch values follow each other without gaps, so the distance from Patches1 gives the
    // size: Patches1 + 2 yields 3.
    return uint32_t(topology) - uint32_t(PrimitiveTopology::Patches1) + 1;
}

bool IsStaticStencilRefEnabled(const StencilDescriptor& desc) {
    return desc.testEnabled && !desc.referenceDynamic;
}

bool IsStaticBlendFactorEnabled(const BlendDescriptor& desc) {
    if (desc.blendFactorDynamic) return false;
    const auto usesFactor = [](const BlendTargetDescriptor& target) {
        const BlendOp ops[] = {target.srcColor, target.dstColor, target.srcAlpha, target.dstAlpha};
        return target.blendEnabled && std::ranges::any_of(ops, [](BlendOp op) {
                   return op == BlendOp::BlendFactor || op == BlendOp::InvBlendFactor;
               });
    };
    // Without independent blending just the first target counts, so a blend factor named in a
    // later one is ignored.
    const std::span targets(desc.targets);
    return std::ranges::any_of(targets.first(desc.independentBlendEnabled ? targets.size() : 1),
                               usesFactor);
}

}  // namespace KGL
