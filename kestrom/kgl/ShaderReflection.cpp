/*
 * Turns reflected resources into a pipeline layout by copying their bindings in order; buffer
 * sizes and uniforms are left out.
 */
#include "kestrom/kgl/ShaderReflection.h"

namespace KGL {

PipelineLayoutDescriptor PipelineLayoutDesc(const ShaderReflection& reflection) {
    PipelineLayoutDescriptor desc;
    for (const ShaderResource& resource : reflection.resources)
        desc.bindings.push_back(resource.binding);
    return desc;
}

}  // namespace KGL
