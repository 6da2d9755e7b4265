#pragma once

#include <vector>

#include "kestrom/kgl/ResourceHeap.h"
#include "kestrom/kgl/gles/GLStateManager.h"

namespace KGL {

// Looks every binding of every set up once, so that binding a set is a walk over a list.
class GLResourceHeap : public ResourceHeap {
public:
    GLResourceHeap(RenderSystem* renderSystem, const ResourceHeapDescriptor& desc);

    uint32_t GetNumDescriptorSets() const override { return uint32_t(sets_.size()); }
    void Bind(GLStateManager& manager, uint32_t set) const;

private:
    struct BufferBinding {
        GLBufferTarget target;
        uint32_t slot;
        GLuint buffer;
        BufferViewDescriptor view;
    };
    struct TextureBinding {
        uint32_t slot;
        GLTexture* texture;
        const GL2XSampler* sampler;  // of the same slot, or null
    };
    struct DescriptorSet {
        std::vector<BufferBinding> buffers;
        std::vector<TextureBinding> textures;
    };

    std::vector<DescriptorSet> sets_;
};

}  // namespace KGL
