/*
 * Works out mip chains, extents, offsets and texel counts from a texture's type. Array layers
 * travel in the first dimension that the type leaves free: CalcTextureExtent and CalcTextureOffset
 * put them there, and GetMipExtent keeps that dimension from shrinking. Texel counts add up the
 * extents of single levels, and the memory footprint builds on those counts.
 */
#include "kestrom/kgl/TextureRegion.h"

#include <algorithm>
#include <bit>

namespace KGL {

// The longest side sets the count: 300 has a bit width of 9, so it gets 9 levels, from 300 down to
// 1. An extent of zeros still gets one level.
uint32_t NumMipLevels(uint32_t width, uint32_t height, uint32_t depth) {
    return std::max<uint32_t>(1, std::bit_width(std::max({width, height, depth})));
}

uint32_t NumMipLevels(TextureType type, const Extent3D& extent) {
    if (IsMultiSampleTexture(type)) return 1;
    switch (NumTextureDimensions(type)) {
        case 1:
            // The other sides may carry array layers, which must not lengthen the chain.
            return NumMipLevels(extent.width, 1, 1);
        case 2:
            return NumMipLevels(extent.width, extent.height, 1);
        case 3:
            return NumMipLevels(extent.width, extent.height, extent.depth);
        default:
            return 0;
    }
}

uint32_t NumMipLevels(const TextureDescriptor& desc) {
    return desc.mipLevels != 0 ? desc.mipLevels : NumMipLevels(desc.type, desc.extent);
}

Extent3D GetMipExtent(TextureType type, const Extent3D& extent, uint32_t mipLevel) {
    // Besides refusing levels past the chain, this keeps the shift below under 32, beyond which it
    // is undefined.
    if (mipLevel >= NumMipLevels(type, extent)) return {};
    const uint32_t shrinking = NumTextureDimensions(type);
    const uint32_t used = NumMipDimensions(type);
    const auto side = [&](uint32_t dimension, uint32_t size) {
        if (dimension >= used) return 1u;
        // Sides in use that do not shrink hold layers and keep their size. With two shrinking and
        // three used, 256x64x6 at level 2 becomes 64x16x6.
        return dimension < shrinking ? std::max(1u, size >> mipLevel) : size;
    };
    return {side(0, extent.width), side(1, extent.height), side(2, extent.depth)};
}

Extent3D CalcTextureExtent(TextureType type, const Extent3D& extent, uint32_t numArrayLayers) {
    const bool layered = IsArrayTexture(type) || IsCubeTexture(type);
    switch (NumTextureDimensions(type)) {
        case 1:
            return {extent.width, layered ? numArrayLayers : 1, 1};
        case 2:
            return {extent.width, extent.height, layered ? numArrayLayers : 1};
        case 3:
            return extent;
        default:
            return {};
    }
}

Offset3D CalcTextureOffset(TextureType type, const Offset3D& offset, uint32_t baseArrayLayer) {
    const bool layered = IsArrayTexture(type) || IsCubeTexture(type);
    const int32_t layer = layered ? int32_t(baseArrayLayer) : 0;
    switch (NumTextureDimensions(type)) {
        case 1:
            return {offset.x, layer, 0};
        case 2:
            return {offset.x, offset.y, layer};
        case 3:
            return offset;
        default:
            return {};
    }
}

uint64_t NumMipTexels(TextureType type, const Extent3D& extent, uint32_t mipLevel) {
    const Extent3D mip = GetMipExtent(type, extent, mipLevel);
    // Widening the first factor makes the whole product 64 bits wide.
    return uint64_t{mip.width} * mip.height * mip.depth;
}

uint64_t NumMipTexels(TextureType type, const Extent3D& extent,
                      const TextureSubresource& subresource) {
    const Extent3D layers = CalcTextureExtent(type, extent, subresource.numArrayLayers);
    const uint32_t levels = NumMipLevels(type, layers);
    // Added in 64 bits, so that a huge level count is cut to the chain instead of wrapping: 2 +
    // 0xFFFFFFFF would be 1 in 32 bits. A base level past the chain leaves the loop nothing to
    // add.
    const uint32_t end =
        std::min<uint64_t>(levels, uint64_t{subresource.baseMipLevel} + subresource.numMipLevels);
    uint64_t texels = 0;
    for (uint32_t level = subresource.baseMipLevel; level < end; ++level)
        texels += NumMipTexels(type, layers, level);
    return texels;
}

uint64_t NumMipTexels(const TextureDescriptor& desc, uint32_t mipLevel) {
    if (mipLevel == kAllMipLevels)
        return NumMipTexels(desc.type, desc.extent, {0, desc.arrayLayers, 0, NumMipLevels(desc)});
    return NumMipTexels(desc.type, desc.extent, {0, desc.arrayLayers, mipLevel, 1});
}

std::size_t GetMemoryFootprint(TextureType type, Format format, const Extent3D& extent,
                               const TextureSubresource& subresource) {
    return GetMemoryFootprint(format, NumMipTexels(type, extent, subresource));
}

SubresourceLayout CalcSubresourceLayout(Format format, const Extent3D& extent) {
    const FormatAttributes& attribs = GetFormatAttribs(format);
    // Both block sides are divisors below. A format without them gets a layout of zeros.
    if (attribs.blockWidth == 0 || attribs.blockHeight == 0) return {};
    SubresourceLayout layout;
    layout.rowStride = extent.width * attribs.bitSize / attribs.blockWidth / 8;
    layout.layerStride = extent.height * layout.rowStride / attribs.blockHeight;
    layout.dataSize = uint64_t{extent.depth} * layout.layerStride;
    return layout;
}

bool IsTextureSwizzleIdentity(const TextureSwizzleRGBA& swizzle) {
    // A default swizzle takes each channel from itself.
    return swizzle == TextureSwizzleRGBA{};
}

}  // namespace KGL
