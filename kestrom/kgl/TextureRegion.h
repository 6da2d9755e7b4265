#pragma once

#include "kestrom/kgl/TextureDescriptor.h"

namespace KGL {

struct TextureSubresource {
    uint32_t baseArrayLayer = 0;
    uint32_t numArrayLayers = 1;
    uint32_t baseMipLevel = 0;
    uint32_t numMipLevels = 1;
};

// A box of texels within one mip level.
struct TextureRegion {
    TextureSubresource subresource;
    Offset3D offset;
    Extent3D extent;
};

// One texel of one layer and mip level.
struct TextureLocation {
    Offset3D offset;
    uint32_t arrayLayer = 0;
    uint32_t mipLevel = 0;
};

// How the texels of one mip level lie in a buffer, in bytes.
struct SubresourceLayout {
    uint32_t rowStride = 0;
    uint32_t layerStride = 0;
    uint64_t dataSize = 0;
};

enum class TextureSwizzle : uint32_t { Zero, One, Red, Green, Blue, Alpha };

// Where a shader's r, g, b and a come from.
struct TextureSwizzleRGBA {
    TextureSwizzle r = TextureSwizzle::Red;
    TextureSwizzle g = TextureSwizzle::Green;
    TextureSwizzle b = TextureSwizzle::Blue;
    TextureSwizzle a = TextureSwizzle::Alpha;

    bool operator==(const TextureSwizzleRGBA&) const = default;
};

// Presents part of a texture as another type or format. All zero: the texture itself.
struct TextureViewDescriptor {
    TextureType type = TextureType::Texture2D;
    Format format = Format::Undefined;
    TextureSubresource subresource{0, 0, 0, 0};
    TextureSwizzleRGBA swizzle;
};

// Extents and offsets here carry array layers in the first dimension that the type leaves free.
uint32_t NumMipLevels(uint32_t width, uint32_t height, uint32_t depth);
uint32_t NumMipLevels(TextureType type, const Extent3D& extent);
uint32_t NumMipLevels(const TextureDescriptor& desc);
Extent3D GetMipExtent(TextureType type, const Extent3D& extent, uint32_t mipLevel);
Extent3D CalcTextureExtent(TextureType type, const Extent3D& extent, uint32_t numArrayLayers);
Offset3D CalcTextureOffset(TextureType type, const Offset3D& offset, uint32_t baseArrayLayer);

inline constexpr uint32_t kAllMipLevels = 0xFFFFFFFF;
uint64_t NumMipTexels(TextureType type, const Extent3D& extent, uint32_t mipLevel);
uint64_t NumMipTexels(TextureType type, const Extent3D& extent,
                      const TextureSubresource& subresource);
uint64_t NumMipTexels(const TextureDescriptor& desc, uint32_t mipLevel = kAllMipLevels);

std::size_t GetMemoryFootprint(TextureType type, Format format, const Extent3D& extent,
                               const TextureSubresource& subresource);
SubresourceLayout CalcSubresourceLayout(Format format, const Extent3D& extent);

bool IsTextureSwizzleIdentity(const TextureSwizzleRGBA& swizzle);

}  // namespace KGL
