#pragma once

#include "kestrom/kgl/PipelineLayout.h"
#include "kestrom/kgl/UniformType.h"
#include "kestrom/kgl/VertexFormat.h"

namespace KGL {

struct ShaderResource {
    BindingDescriptor binding;
    uint32_t constantBufferSize = 0;  // bytes
};

struct ShaderUniform {
    std::string name;
    UniformType type = UniformType::Undefined;
    int32_t location = -1;
    uint32_t size = 0;  // elements of an array, else 1
};

// What a linked program takes and gives.
struct ShaderReflection {
    std::vector<ShaderResource> resources;
    std::vector<ShaderUniform> uniforms;
    struct {
        std::vector<VertexAttribute> inputAttribs;
        std::vector<VertexAttribute> outputAttribs;
    } vertex;
    struct {
        std::vector<FragmentAttribute> outputAttribs;
    } fragment;
};

// One binding for each resource.
PipelineLayoutDescriptor PipelineLayoutDesc(const ShaderReflection& reflection);

}  // namespace KGL
