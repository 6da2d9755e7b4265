#pragma once

#include <GLES3/gl32.h>

#include "kestrom/kgl/BasicPipelineLayout.h"

namespace KGL {

// The named bindings of a pipeline layout, ready to be looked up in a program.
class GLShaderBindingLayout {
public:
    explicit GLShaderBindingLayout(const BasicPipelineLayout& layout);

    bool HasBindings() const { return !samplers_.empty() || !uniformBlocks_.empty(); }
    // The program must be the current one. Names that it doesn't use are passed over.
    void BindResourceSlots(GLuint program) const;
    bool operator==(const GLShaderBindingLayout&) const = default;

private:
    struct ResourceBinding {
        std::string name;
        uint32_t slot;
        bool operator==(const ResourceBinding&) const = default;
    };
    std::vector<ResourceBinding> samplers_;
    std::vector<ResourceBinding> uniformBlocks_;
};

}  // namespace KGL
