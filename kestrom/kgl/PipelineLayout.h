#pragma once

#include <string>
#include <vector>

#include "kestrom/kgl/Resource.h"
#include "kestrom/kgl/ResourceFlags.h"

namespace KGL {

// One slot that a pipeline reads a resource from. A name ties it to the shader's variable.
struct BindingDescriptor {
    std::string name;
    ResourceType type = ResourceType::Undefined;
    uint64_t bindFlags = 0;
    uint64_t stageFlags = 0;
    uint32_t slot = 0;
    uint32_t arraySize = 1;
};

struct PipelineLayoutDescriptor {
    std::vector<BindingDescriptor> bindings;
};

// Reads a signature such as "texture(diffuse@0, 1[4]):frag, sampler(0)".
PipelineLayoutDescriptor PipelineLayoutDesc(const char* layoutSignature);

class PipelineLayout : public Numbered<PipelineLayout, kPipelineLayout> {
public:
    using Numbered::Numbered;
    virtual uint32_t GetNumBindings() const = 0;
};

}  // namespace KGL
