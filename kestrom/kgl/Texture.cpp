/*
 * Computes a texture's memory size by passing its type, format and region to the shared footprint
 * function.
 */
#include "kestrom/kgl/Texture.h"

namespace KGL {

std::size_t Texture::GetMemoryFootprint() const {
    const TextureDescriptor desc = GetDesc();
    // The region spans all layers from layer 0 and all mip levels from level 0.
    return GetMemoryFootprint(desc.extent, {0, desc.arrayLayers, 0, desc.mipLevels});
}

std::size_t Texture::GetMemoryFootprint(const Extent3D& extent,
                                        const TextureSubresource& subresource) const {
    return KGL::GetMemoryFootprint(GetType(), GetFormat(), extent, subresource);
}

}  // namespace KGL
