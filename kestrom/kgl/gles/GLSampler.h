#pragma once

#include <GLES3/gl32.h>

#include "kestrom/kgl/Sampler.h"

namespace KGL {

// A sampler that is an OpenGL object and goes before the settings of the texture it is bound with.
// The render system makes none: its samplers are GL2XSamplers, which textures carry along.
class GLSampler : public Sampler {
public:
    explicit GLSampler(RenderSystem* renderSystem);
    ~GLSampler() override;

    void SetDesc(const SamplerDescriptor& desc);
    // For GLStateManager::BindSampler.
    GLuint GetID() const { return id_; }

private:
    GLuint id_ = 0;
};

}  // namespace KGL
