#pragma once

#include <GLES3/gl32.h>

#include "kestrom/kgl/Sampler.h"

namespace KGL {

// Sampler settings in OpenGL's words.
struct GL2XSamplerState {
    GL2XSamplerState() = default;
    explicit GL2XSamplerState(const SamplerDescriptor& desc);

    GLint wrapS = GL_REPEAT;
    GLint wrapT = GL_REPEAT;
    GLint wrapR = GL_REPEAT;
    GLint minFilter = GL_NEAREST_MIPMAP_LINEAR;
    GLint magFilter = GL_LINEAR;
    float minLOD = -1000;
    float maxLOD = 1000;
    GLint compareMode = GL_NONE;
    GLint compareFunc = GL_LESS;

    // Writes to the texture bound to the target what differs from the settings it carries.
    void Apply(GLenum target, const GL2XSamplerState* previous) const;
    bool operator==(const GL2XSamplerState&) const = default;
};

// A sampler that is no OpenGL object: each texture bound with it takes over its settings.
class GL2XSampler : public Sampler {
public:
    GL2XSampler(RenderSystem* renderSystem, const SamplerDescriptor& desc)
        : Sampler(renderSystem), state_(desc) {}
    const GL2XSamplerState& GetState() const { return state_; }

private:
    const GL2XSamplerState state_;
};

}  // namespace KGL
