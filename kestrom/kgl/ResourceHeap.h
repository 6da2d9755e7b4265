#pragma once

#include <vector>

#include "kestrom/kgl/Buffer.h"
#include "kestrom/kgl/PipelineLayout.h"
#include "kestrom/kgl/Texture.h"

namespace KGL {

struct BufferViewDescriptor {
    static constexpr uint64_t kWholeSize = ~uint64_t{0};

    Format format = Format::Undefined;
    uint64_t offset = 0;
    uint64_t size = kWholeSize;
};

struct ResourceViewDescriptor {
    Resource* resource = nullptr;
    TextureViewDescriptor textureView;
    BufferViewDescriptor bufferView;
};

// One view for each binding of the layout, and as many rounds of them as there are sets.
struct ResourceHeapDescriptor {
    const PipelineLayout* pipelineLayout = nullptr;
    std::vector<ResourceViewDescriptor> resourceViews;
};

// Resources bound together in one call.
class ResourceHeap : public Numbered<ResourceHeap, kResourceHeap> {
public:
    using Numbered::Numbered;
    virtual uint32_t GetNumDescriptorSets() const = 0;
};

}  // namespace KGL
