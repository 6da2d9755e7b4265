/*
 * Makes descriptors for the texture types and answers questions about them. The public makers go
 * through describe, which sets five fields and leaves the others at their defaults, among them one
 * sample and a mip count of 0 for the full chain. The multisample makers then pass the result
 * through multiSampled. Several of the queries compare enum values by order, so they depend on how
 * TextureType is laid out.
 */
#include "kestrom/kgl/TextureDescriptor.h"

#include <algorithm>

#include "kestrom/kgl/TextureRegion.h"

namespace KGL {

namespace {

TextureDescriptor describe(TextureType type, Format format, const Extent3D& extent,
                           uint32_t arrayLayers, uint64_t bindFlags) {
    TextureDescriptor desc;
    desc.type = type;
    desc.bindFlags = bindFlags;
    desc.format = format;
    desc.extent = extent;
    desc.arrayLayers = arrayLayers;
    return desc;
}

TextureDescriptor multiSampled(TextureDescriptor desc, uint32_t samples) {
    // This replaces the default flags instead of adding to them, which drops GenerateMips:
    // multisample textures have no mip chain to fill.
    desc.miscFlags = MiscFlags::FixedSamples;
    desc.samples = samples;
    return desc;
}

}  // namespace

TextureDescriptor Texture1DDesc(Format format, uint32_t width, uint64_t bindFlags) {
    // Unused dimensions are 1, not 0, so that width times height times depth still counts the
    // texels.
    return describe(TextureType::Texture1D, format, {width, 1, 1}, 1, bindFlags);
}

TextureDescriptor Texture2DDesc(Format format, uint32_t width, uint32_t height,
                                uint64_t bindFlags) {
    return describe(TextureType::Texture2D, format, {width, height, 1}, 1, bindFlags);
}

TextureDescriptor Texture3DDesc(Format format, uint32_t width, uint32_t height, uint32_t depth,
                                uint64_t bindFlags) {
    return describe(TextureType::Texture3D, format, {width, height, depth}, 1, bindFlags);
}

TextureDescriptor TextureCubeDesc(Format format, uint32_t width, uint32_t height,
                                  uint64_t bindFlags) {
    // The extent is that of one face, and the layer count is 1 although a cube has six faces.
    return describe(TextureType::TextureCube, format, {width, height, 1}, 1, bindFlags);
}

TextureDescriptor Texture1DArrayDesc(Format format, uint32_t width, uint32_t arrayLayers,
                                     uint64_t bindFlags) {
    return describe(TextureType::Texture1DArray, format, {width, 1, 1}, arrayLayers, bindFlags);
}

TextureDescriptor Texture2DArrayDesc(Format format, uint32_t width, uint32_t height,
                                     uint32_t arrayLayers, uint64_t bindFlags) {
    return describe(TextureType::Texture2DArray, format, {width, height, 1}, arrayLayers,
                    bindFlags);
}

TextureDescriptor TextureCubeArrayDesc(Format format, uint32_t width, uint32_t height,
                                       uint32_t arrayLayers, uint64_t bindFlags) {
    // The layer count is passed on as given, with no factor of six applied here.
    return describe(TextureType::TextureCubeArray, format, {width, height, 1}, arrayLayers,
                    bindFlags);
}

TextureDescriptor Texture2DMSDesc(Format format, uint32_t width, uint32_t height, uint32_t samples,
                                  uint64_t bindFlags) {
    return multiSampled(
        describe(TextureType::Texture2DMS, format, {width, height, 1}, 1, bindFlags), samples);
}

TextureDescriptor Texture2DMSArrayDesc(Format format, uint32_t width, uint32_t height,
                                       uint32_t arrayLayers, uint32_t samples, uint64_t bindFlags) {
    return multiSampled(
        describe(TextureType::Texture2DMSArray, format, {width, height, 1}, arrayLayers, bindFlags),
        samples);
}

bool IsMipMappedTexture(const TextureDescriptor& desc) {
    // Only the request is looked at: 0, the full chain, counts as mip-mapped even for a 1x1
    // texture.
    return !IsMultiSampleTexture(desc.type) && desc.mipLevels != 1;
}

bool MustGenerateMipsOnCreate(const TextureDescriptor& desc) {
    // Masking two flags and comparing with one checks both at once: GenerateMips (0x4) must be set
    // and NoInitialData (0x8) clear. With both set the masked value is 0xC and the answer is
    // false, since there is no content yet from which to derive smaller levels.
    return NumMipLevels(desc) > 1 &&
           (desc.miscFlags & (MiscFlags::GenerateMips | MiscFlags::NoInitialData)) ==
               MiscFlags::GenerateMips;
}

bool IsMultiSampleTexture(TextureType type) {
    return type == TextureType::Texture2DMS || type == TextureType::Texture2DMSArray;
}

bool IsArrayTexture(TextureType type) {
    // The types from Texture1DArray to TextureCubeArray must stay adjacent in the enum.
    // Texture2DMSArray lies outside that range, behind Texture2DMS, and needs its own test.
    return (type >= TextureType::Texture1DArray && type <= TextureType::TextureCubeArray) ||
           type == TextureType::Texture2DMSArray;
}

bool IsCubeTexture(TextureType type) {
    return type == TextureType::TextureCube || type == TextureType::TextureCubeArray;
}

uint32_t NumTextureDimensions(TextureType type) {
    // Texture2DMSArray has to remain the last enumerator, or this bound must move with it; values
    // beyond it give 0. Cube and multisample types end up as 2 below.
    if (type > TextureType::Texture2DMSArray) return 0;
    if (type == TextureType::Texture3D) return 3;
    return type == TextureType::Texture1D || type == TextureType::Texture1DArray ? 1 : 2;
}

uint32_t NumMipDimensions(TextureType type) {
    // Texture2DArray gives 2 + 1 = 3 and Texture1DArray 1 + 1 = 2, while TextureCube stays at 2.
    return NumTextureDimensions(type) + (IsArrayTexture(type) ? 1 : 0);
}

uint32_t GetClampedSamples(uint32_t samples) {
    // 0 becomes 1 and 100 becomes 64. A count such as 3 passes unchanged; it is not rounded to a
    // power of two.
    return std::clamp(samples, 1u, 64u);
}

}  // namespace KGL
