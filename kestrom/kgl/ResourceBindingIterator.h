#pragma once

#include "kestrom/kgl/ResourceHeap.h"

namespace KGL {

// Walks the resources of a heap together with the bindings they are meant for. Both lists must
// outlive it.
class ResourceBindingIterator {
public:
    // Starts at the view `firstResource`; covers one set, or every set that follows.
    ResourceBindingIterator(const std::vector<ResourceViewDescriptor>& views,
                            const std::vector<BindingDescriptor>& bindings,
                            std::size_t firstResource = 0, bool allSets = false);

    // Start over with the bindings of one type that share a flag with each filter; 0 accepts all.
    void Reset(ResourceType type, uint64_t bindFlags = 0, uint64_t stageFlags = 0);
    // Null at the end. Throws when a binding was left without a resource.
    Resource* Next(BindingDescriptor* binding = nullptr, ResourceViewDescriptor* view = nullptr);

private:
    const std::vector<ResourceViewDescriptor>& views_;
    const std::vector<BindingDescriptor>& bindings_;
    std::size_t firstResource_;
    std::size_t numSteps_;
    std::size_t position_ = 0;
    ResourceType type_ = ResourceType::Undefined;
    uint64_t bindFlags_ = 0;
    uint64_t stageFlags_ = 0;
};

}  // namespace KGL
