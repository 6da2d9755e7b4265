/*
 * Applies sampler settings as parameters of the texture bound to a target. The constructor
 * translates a descriptor into OpenGL values once, and Apply then writes those that differ from
 * the settings the texture already carries.
 */
#include "kestrom/kgl/gles/GL2XSampler.h"

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

// The previous state must match what the texture really carries, or a needed write is skipped.
// Null means unknown and writes the settings regardless, apart from the compare function when
// nothing is compared.
void GL2XSamplerState::Apply(GLenum target, const GL2XSamplerState* previous) const {
    const auto changed = [&](auto member) {
        return !previous || this->*member != previous->*member;
    };
    const auto setInt = [&](GLenum param, GLint GL2XSamplerState::*member) {
        if (changed(member)) KGL_CHECK(glTexParameteri(target, param, this->*member));
    };
    const auto setFloat = [&](GLenum param, float GL2XSamplerState::*member) {
        if (changed(member)) KGL_CHECK(glTexParameterf(target, param, this->*member));
    };
    setInt(GL_TEXTURE_WRAP_S, &GL2XSamplerState::wrapS);
    setInt(GL_TEXTURE_WRAP_T, &GL2XSamplerState::wrapT);
    setInt(GL_TEXTURE_WRAP_R, &GL2XSamplerState::wrapR);
    setInt(GL_TEXTURE_MIN_FILTER, &GL2XSamplerState::minFilter);
    setInt(GL_TEXTURE_MAG_FILTER, &GL2XSamplerState::magFilter);
    setFloat(GL_TEXTURE_MIN_LOD, &GL2XSamplerState::minLOD);
    setFloat(GL_TEXTURE_MAX_LOD, &GL2XSamplerState::maxLOD);
    setInt(GL_TEXTURE_COMPARE_MODE, &GL2XSamplerState::compareMode);
    // Settings that compare nothing leave the function alone, so the texture may carry any.
    if (compareMode != GL_NONE &&
        (changed(&GL2XSamplerState::compareFunc) || previous->compareMode == GL_NONE))
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_COMPARE_FUNC, compareFunc));
}

// The mip filter counts only with mip mapping on; otherwise the minifying filter is mapped alone.
GL2XSamplerState::GL2XSamplerState(const SamplerDescriptor& desc)
    : wrapS(GLint(GLTypes::Map(desc.addressModeU))),
      wrapT(GLint(GLTypes::Map(desc.addressModeV))),
      wrapR(GLint(GLTypes::Map(desc.addressModeW))),
      minFilter(GLint(desc.mipMapping ? GLTypes::Map(desc.minFilter, desc.mipMapFilter)
                                      : GLTypes::Map(desc.minFilter))),
      magFilter(GLint(GLTypes::Map(desc.magFilter))),
      minLOD(desc.minLOD),
      maxLOD(desc.maxLOD) {
    // The compare function keeps its default here, so descriptors that differ only in an unused
    // operation give equal states.
    if (!desc.compareEnabled) return;
    compareMode = GL_COMPARE_REF_TO_TEXTURE;
    compareFunc = GLint(GLTypes::Map(desc.compareOp));
}

}  // namespace KGL
