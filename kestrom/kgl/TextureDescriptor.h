/*
 * Holds what is needed to describe a texture before it is created: its type, use, format, size and
 * optional clear value and sampling. A caller starts from one of the maker functions or from the
 * defaults, adjusts single fields and can then ask the query functions about the result. The
 * descriptor is plain data, and nothing checks that its fields fit together when they are set.
 */
#pragma once

#include "kestrom/kgl/Format.h"
#include "kestrom/kgl/Geometry.h"
#include "kestrom/kgl/ResourceFlags.h"
#include "kestrom/kgl/Sampler.h"

namespace KGL {

// The order carries meaning: IsArrayTexture tests a range of these values and NumTextureDimensions
// takes the last one as its bound.
enum class TextureType : uint32_t {
    Texture1D,
    Texture2D,
    Texture3D,
    TextureCube,
    Texture1DArray,
    Texture2DArray,
    TextureCubeArray,
    Texture2DMS,
    Texture2DMSArray,
};

// What a cleared attachment is filled with.
struct ClearValue {
    Color<float, 4> color;
    // 1 is the far end of the usual depth range, so with a Less test whatever lies nearer passes.
    float depth = 1;
    uint32_t stencil = 0;
};

struct TextureDescriptor {
    TextureType type = TextureType::Texture2D;
    uint64_t bindFlags = BindFlags::Sampled | BindFlags::ColorAttachment;
    uint64_t miscFlags = MiscFlags::FixedSamples | MiscFlags::GenerateMips;
    Format format = Format::RGBA8UNorm;
    Extent3D extent{1, 1, 1};
    uint32_t arrayLayers = 1;
    uint32_t mipLevels = 0;  // 0: down to a single texel
    uint32_t samples = 1;
    ClearValue clearValue;
    bool hasSampleDesc = false;  // the texture carries the sampling of sampleDesc
    // Has a meaning only while hasSampleDesc is true.
    SamplerDescriptor sampleDesc;
};

// These makers leave mipLevels at 0, so a caller who wants a single level sets it to 1 afterwards.
TextureDescriptor Texture1DDesc(Format format, uint32_t width, uint64_t bindFlags);
TextureDescriptor Texture2DDesc(Format format, uint32_t width, uint32_t height, uint64_t bindFlags);
TextureDescriptor Texture3DDesc(Format format, uint32_t width, uint32_t height, uint32_t depth,
                                uint64_t bindFlags);
TextureDescriptor TextureCubeDesc(Format format, uint32_t width, uint32_t height,
                                  uint64_t bindFlags);
TextureDescriptor Texture1DArrayDesc(Format format, uint32_t width, uint32_t arrayLayers,
                                     uint64_t bindFlags);
TextureDescriptor Texture2DArrayDesc(Format format, uint32_t width, uint32_t height,
                                     uint32_t arrayLayers, uint64_t bindFlags);
TextureDescriptor TextureCubeArrayDesc(Format format, uint32_t width, uint32_t height,
                                       uint32_t arrayLayers, uint64_t bindFlags);
// The sample count is stored as given; clamping it with GetClampedSamples is a separate step.
TextureDescriptor Texture2DMSDesc(Format format, uint32_t width, uint32_t height, uint32_t samples,
                                  uint64_t bindFlags);
TextureDescriptor Texture2DMSArrayDesc(Format format, uint32_t width, uint32_t height,
                                       uint32_t arrayLayers, uint32_t samples, uint64_t bindFlags);

// The next two differ: a texture with five levels and NoInitialData is mip-mapped, yet needs no
// mips generated on creation.
bool IsMipMappedTexture(const TextureDescriptor& desc);
bool MustGenerateMipsOnCreate(const TextureDescriptor& desc);

bool IsMultiSampleTexture(TextureType type);
bool IsArrayTexture(TextureType type);
bool IsCubeTexture(TextureType type);
uint32_t NumTextureDimensions(TextureType type);
uint32_t NumMipDimensions(TextureType type);  // layers count as one more
uint32_t GetClampedSamples(uint32_t samples);

}  // namespace KGL
