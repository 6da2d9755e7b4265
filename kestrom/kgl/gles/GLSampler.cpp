/*
 * Wraps an OpenGL sampler object: the constructor generates its name, SetDesc writes the settings
 * and the destructor deletes it through the state manager.
 */
#include "kestrom/kgl/gles/GLSampler.h"

#include "kestrom/kgl/gles/GL2XSampler.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLStateManager.h"

namespace KGL {

GLSampler::GLSampler(RenderSystem* renderSystem) : Sampler(renderSystem) {
    KGL_CHECK(glGenSamplers(1, &id_));
}

GLSampler::~GLSampler() {
    GLStateManager::DeleteSampler(id_);
}

void GLSampler::SetDesc(const SamplerDescriptor& desc) {
    // Translates the descriptor into OpenGL's values once; the calls below just pass them on, and
    // a repeated SetDesc overwrites them.
    const GL2XSamplerState state(desc);
    KGL_CHECK(glSamplerParameteri(id_, GL_TEXTURE_WRAP_S, state.wrapS));
    KGL_CHECK(glSamplerParameteri(id_, GL_TEXTURE_WRAP_T, state.wrapT));
    KGL_CHECK(glSamplerParameteri(id_, GL_TEXTURE_WRAP_R, state.wrapR));
    KGL_CHECK(glSamplerParameteri(id_, GL_TEXTURE_MIN_FILTER, state.minFilter));
    KGL_CHECK(glSamplerParameteri(id_, GL_TEXTURE_MAG_FILTER, state.magFilter));
    KGL_CHECK(glSamplerParameterf(id_, GL_TEXTURE_MIN_LOD, state.minLOD));
    KGL_CHECK(glSamplerParameterf(id_, GL_TEXTURE_MAX_LOD, state.maxLOD));
    KGL_CHECK(glSamplerParameteri(id_, GL_TEXTURE_COMPARE_MODE, state.compareMode));
    // Without comparison the function is not sent, and one set by an earlier call stays in the
    // object.
    if (desc.compareEnabled)
        KGL_CHECK(glSamplerParameteri(id_, GL_TEXTURE_COMPARE_FUNC, state.compareFunc));
}

}  // namespace KGL
