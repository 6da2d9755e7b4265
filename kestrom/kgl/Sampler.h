/*
 * Describes how a texture is sampled and declares the sampler as a resource that can be bound to a
 * shader slot by itself.
 */
#pragma once

#include "kestrom/kgl/CompareOp.h"
#include "kestrom/kgl/Geometry.h"
#include "kestrom/kgl/Resource.h"

namespace KGL {

enum class SamplerAddressMode : uint32_t { Repeat, Mirror, Clamp, Border, MirrorOnce };
enum class SamplerFilter : uint32_t { Nearest, Linear };

// How a shader reads between and beyond the texels of a texture.
struct SamplerDescriptor {
    SamplerAddressMode addressModeU = SamplerAddressMode::Repeat;
    SamplerAddressMode addressModeV = SamplerAddressMode::Repeat;
    SamplerAddressMode addressModeW = SamplerAddressMode::Repeat;
    SamplerFilter minFilter = SamplerFilter::Linear;
    SamplerFilter magFilter = SamplerFilter::Linear;
    SamplerFilter mipMapFilter = SamplerFilter::Linear;
    bool mipMapping = true;
    float mipMapLODBias = 0;
    float minLOD = 0;
    // A 32-bit extent allows at most 32 mip levels, so 1000 leaves the chain uncapped.
    float maxLOD = 1000;
    // 1 means no anisotropic filtering.
    uint32_t maxAnisotropy = 1;
    bool compareEnabled = false;
    CompareOp compareOp = CompareOp::Less;
    // Seen where a coordinate leaves the texture and its address mode is Border.
    Color<float, 4> borderColor;
};

class Sampler : public Numbered<Sampler, kSampler, Resource> {
public:
    using Numbered::Numbered;
    ResourceType GetResourceType() const override { return ResourceType::Sampler; }
};

}  // namespace KGL
