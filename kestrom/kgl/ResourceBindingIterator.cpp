/*
 * Pairs a flat list of resource views with bindings that repeat once per set, and yields the pairs
 * that match a filter. The constructor fixes the range of views, Reset picks the filter and
 * rewinds, and Next is called until it gives null. The type starts as Undefined, so Reset belongs
 * before the first Next.
 */
#include "kestrom/kgl/ResourceBindingIterator.h"

#include <algorithm>
#include <stdexcept>

namespace KGL {

namespace {

[[noreturn]] void throwMissingResource(ResourceType type) {
    static constexpr const char* kNames[] = {"Undefined", "Buffer", "Texture", "Sampler"};
    throw std::invalid_argument(
        std::string("null pointer exception of resource object used as binding point for "
                    "'KGL::ResourceType::") +
        kNames[type <= ResourceType::Sampler ? std::size_t(type) : 0] + "'");
}

}  // namespace

// Clamping the start keeps the subtraction from wrapping below zero. It reads the member
// firstResource_, which must therefore stay declared before numSteps_. Without bindings there are
// no steps, so Next never divides by zero.
ResourceBindingIterator::ResourceBindingIterator(const std::vector<ResourceViewDescriptor>& views,
                                                 const std::vector<BindingDescriptor>& bindings,
                                                 std::size_t firstResource, bool allSets)
    : views_(views),
      bindings_(bindings),
      firstResource_(std::min(firstResource, views.size())),
      numSteps_(bindings.empty() ? 0 : views.size() - firstResource_) {
    // One set has as many views as there are bindings: of 9 views from view 3 on, 6 remain, and 3
    // bindings cut them to 3.
    if (!allSets) numSteps_ = std::min(numSteps_, bindings.size());
}

void ResourceBindingIterator::Reset(ResourceType type, uint64_t bindFlags, uint64_t stageFlags) {
    position_ = 0;
    type_ = type;
    bindFlags_ = bindFlags;
    stageFlags_ = stageFlags;
}

Resource* ResourceBindingIterator::Next(BindingDescriptor* binding, ResourceViewDescriptor* view) {
    const auto passes = [](uint64_t filter, uint64_t flags) {
        return filter == 0 || (filter & flags) != 0;
    };
    while (position_ < numSteps_) {
        const std::size_t i = position_++;
        // With 3 bindings, step 4 takes binding 1 and view firstResource_ + 4, so the start should
        // be the first view of a set.
        const BindingDescriptor& candidate = bindings_[i % bindings_.size()];
        if (candidate.type != type_ || !passes(bindFlags_, candidate.bindFlags) ||
            !passes(stageFlags_, candidate.stageFlags))
            continue;
        const ResourceViewDescriptor& found = views_[firstResource_ + i];
        // Checked after the filter, so an empty slot of another type or stage does not throw.
        if (!found.resource) throwMissingResource(candidate.type);
        if (binding) *binding = candidate;
        if (view) *view = found;
        return found.resource;
    }
    return nullptr;
}

}  // namespace KGL
