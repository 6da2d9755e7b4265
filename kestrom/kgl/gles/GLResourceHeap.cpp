/*
 * Sorts the resource views of a heap into descriptor sets and binds one set at a time. The
 * constructor walks the views once for each kind of resource and notes buffers by their OpenGL
 * name and textures by pointer, so those resources have to outlive their use through the heap.
 * Bind then replays the lists through the state manager.
 */
#include "kestrom/kgl/gles/GLResourceHeap.h"

#include <map>
#include <stdexcept>

#include "kestrom/kgl/BasicPipelineLayout.h"
#include "kestrom/kgl/ResourceBindingIterator.h"
#include "kestrom/kgl/gles/GLBuffer.h"
#include "kestrom/kgl/gles/GLTexture.h"

namespace KGL {

GLResourceHeap::GLResourceHeap(RenderSystem* renderSystem, const ResourceHeapDescriptor& desc)
    : ResourceHeap(renderSystem) {
    if (!desc.pipelineLayout)
        throw std::invalid_argument(
            "failed to create resource heap due to missing pipeline layout");
    const auto& bindings =
        static_cast<const BasicPipelineLayout*>(desc.pipelineLayout)->GetBindings();
    if (bindings.empty())
        throw std::invalid_argument(
            "cannot create resource heap without bindings in pipeline layout");
    // The views lie set after set, one for each binding, so a remainder means an incomplete set.
    if (desc.resourceViews.size() % bindings.size() != 0)
        throw std::invalid_argument(
            "failed to create resource heap because due to mismatch between number of resources "
            "and bindings");

    BindingDescriptor binding;
    ResourceViewDescriptor view;
    // With 3 bindings and 6 views there are two sets, starting at views 0 and 3. Without views
    // there are no sets.
    for (size_t first = 0; first < desc.resourceViews.size(); first += bindings.size()) {
        DescriptorSet& set = sets_.emplace_back();
        ResourceBindingIterator resources(desc.resourceViews, bindings, first);

        const auto collectBuffers = [&](GLBufferTarget target, uint64_t bindFlags) {
            resources.Reset(ResourceType::Buffer, bindFlags);
            while (auto* buffer = static_cast<GLBuffer*>(resources.Next(&binding, &view)))
                set.buffers.push_back({target, binding.slot, buffer->GetID(), view.bufferView});
        };
        collectBuffers(GLBufferTarget::Uniform, BindFlags::ConstantBuffer);
        // Buffers with either flag are bound as shader storage.
        collectBuffers(GLBufferTarget::ShaderStorage, BindFlags::Sampled | BindFlags::Storage);

        // Collected before the textures, which look up their sampler by slot.
        std::map<uint32_t, const GL2XSampler*> samplers;
        resources.Reset(ResourceType::Sampler);
        while (auto* sampler = static_cast<GL2XSampler*>(resources.Next(&binding)))
            samplers[binding.slot] = sampler;

        resources.Reset(ResourceType::Texture, BindFlags::Storage);
        if (resources.Next()) throw std::runtime_error("renderer does not support storage images");
        resources.Reset(ResourceType::Texture, BindFlags::Sampled);
        // operator[] yields null for a slot without a sampler, and Bind then leaves the texture's
        // parameters alone.
        while (auto* texture = static_cast<GLTexture*>(resources.Next(&binding)))
            set.textures.push_back({binding.slot, texture, samplers[binding.slot]});
    }
}

void GLResourceHeap::Bind(GLStateManager& manager, uint32_t set) const {
    // at() throws std::out_of_range for a set that the heap does not have.
    for (const auto& [target, slot, buffer, view] : sets_.at(set).buffers) {
        if (view.size == BufferViewDescriptor::kWholeSize)
            manager.BindBufferBase(target, slot, buffer);
        else
            manager.BindBufferRange(target, slot, buffer, GLintptr(view.offset),
                                    GLsizeiptr(view.size));
    }
    for (const auto& [slot, texture, sampler] : sets_.at(set).textures) {
        // The unit must be chosen first, because a texture is bound to whichever unit is active.
        manager.ActiveTexture(slot);
        manager.BindGLTexture(*texture);
        if (sampler) texture->BindTexParameters(*sampler);
    }
}

}  // namespace KGL
