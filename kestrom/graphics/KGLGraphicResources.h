#pragma once

#include <cstdint>
#include <map>
#include <memory>

namespace duzevuzuve {

enum class GraphicResourceType { fence = 1, vertexBuffer, texture, renderTarget, shaderProgram };

// Knows which GPU objects a graphic has made that are still alive, without keeping them so.
class KGLGraphicResources {
public:
    template <class Resource>
    void cache(GraphicResourceType type, const std::shared_ptr<Resource>& resource) {
        resources_[type].insert_or_assign(resource->getUniqueID(), resource);
        clearUnsedResource(type);
    }
    void clearUnsedResource(GraphicResourceType type);
    size_t aliveCount(GraphicResourceType type);

private:
    std::map<GraphicResourceType, std::map<uint32_t, std::weak_ptr<void>>> resources_;
};

}  // namespace duzevuzuve
