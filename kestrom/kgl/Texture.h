#pragma once

#include "kestrom/kgl/TextureRegion.h"

namespace KGL {

// A picture in GPU memory: drawn from, drawn into, or both.
class Texture : public Numbered<Texture, kTexture, Resource> {
public:
    Texture(RenderSystem* renderSystem, TextureType type, uint64_t bindFlags)
        : Numbered(renderSystem), type_(type), bindFlags_(bindFlags) {}

    ResourceType GetResourceType() const override { return ResourceType::Texture; }
    TextureType GetType() const { return type_; }
    uint64_t GetBindFlags() const { return bindFlags_; }

    virtual TextureDescriptor GetDesc() const = 0;
    virtual Format GetFormat() const = 0;
    virtual Extent3D GetMipExtent(uint32_t mipLevel) const = 0;

    // Bytes of the whole texture, or of one region of it.
    std::size_t GetMemoryFootprint() const;
    std::size_t GetMemoryFootprint(const Extent3D& extent,
                                   const TextureSubresource& subresource) const;

private:
    TextureType type_;
    uint64_t bindFlags_;
};

}  // namespace KGL
