/*
 * Counts the GPU objects still alive per type, dropping entries whose weak pointer has expired
 * before it takes the size.
 */
#include "kestrom/graphics/KGLGraphicResources.h"

namespace duzevuzuve {

void KGLGraphicResources::clearUnsedResource(GraphicResourceType type) {
    std::erase_if(resources_[type], [](const auto& entry) { return entry.second.expired(); });
}

size_t KGLGraphicResources::aliveCount(GraphicResourceType type) {
    clearUnsedResource(type);
    return resources_[type].size();
}

}  // namespace duzevuzuve
