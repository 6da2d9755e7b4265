#pragma once

#include "kestrom/kgl/PipelineLayout.h"

namespace KGL {

// A layout that only remembers its bindings, for back ends without such an object of their own.
class BasicPipelineLayout : public PipelineLayout {
public:
    BasicPipelineLayout(RenderSystem* renderSystem, const PipelineLayoutDescriptor& desc)
        : PipelineLayout(renderSystem), bindings_(desc.bindings) {}

    uint32_t GetNumBindings() const override { return uint32_t(bindings_.size()); }
    const std::vector<BindingDescriptor>& GetBindings() const { return bindings_; }

private:
    std::vector<BindingDescriptor> bindings_;
};

}  // namespace KGL
