#pragma once

#include "kestrom/kgl/RenderSystemChild.h"

namespace KGL {

enum class ResourceType : uint32_t { Undefined, Buffer, Texture, Sampler };

// What can be bound to a slot of a shader program.
class Resource : public Identified<kResource, RenderSystemChild> {
public:
    using Identified::Identified;
    virtual ResourceType GetResourceType() const = 0;
};

}  // namespace KGL
