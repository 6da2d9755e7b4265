/*
 * Translates depth and stencil descriptors to OpenGL values once, in the constructor, and applies
 * them on each Bind. Switches, depth function and depth mask go through the state manager, while
 * the stencil faces are set by direct calls. If the stencil reference is dynamic, Bind leaves the
 * stencil function alone and BindStencilRefOnly has to supply it.
 */
#include "kestrom/kgl/gles/GLDepthStencilState.h"

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLStateManager.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

GLDepthStencilState::GLDepthStencilState(const DepthDescriptor& depth,
                                         const StencilDescriptor& stencil)
    : depthTest_(depth.testEnabled), stencilTest_(stencil.testEnabled) {
    if (depthTest_) {
        depthWrite_ = depth.writeEnabled;
        depthFunc_ = GLTypes::Map(depth.compareOp);
    }
    if (stencilTest_) {
        referenceDynamic_ = stencil.referenceDynamic;
        front_ = Convert(stencil.front, referenceDynamic_);
        back_ = Convert(stencil.back, referenceDynamic_);
    }
}

// A dynamic reference is stored as 0, so descriptors that differ only in that unused number, say 1
// and 7, give equal states.
GLDepthStencilState::Face GLDepthStencilState::Convert(const StencilFaceDescriptor& desc,
                                                       bool referenceDynamic) {
    return {.stencilFail = GLTypes::Map(desc.stencilFailOp),
            .depthFail = GLTypes::Map(desc.depthFailOp),
            .depthPass = GLTypes::Map(desc.depthPassOp),
            .func = GLTypes::Map(desc.compareOp),
            .reference = referenceDynamic ? 0 : GLint(desc.reference),
            .readMask = desc.readMask,
            .writeMask = desc.writeMask};
}

void GLDepthStencilState::Bind(GLStateManager& manager) const {
    manager.Set(GLState::DepthTest, depthTest_);
    if (depthTest_) manager.SetDepthFunc(depthFunc_);
    manager.SetDepthMask(depthWrite_);
    manager.Set(GLState::StencilTest, stencilTest_);
    if (!stencilTest_) return;
    if (front_ == back_) {
        BindFace(GL_FRONT_AND_BACK, front_);
    } else {
        BindFace(GL_FRONT, front_);
        BindFace(GL_BACK, back_);
    }
}

// OpenGL sets function, reference and read mask in one call, so with a dynamic reference all three
// wait for BindStencilRefOnly.
void GLDepthStencilState::BindFace(GLenum face, const Face& state) const {
    KGL_CHECK(glStencilOpSeparate(face, state.stencilFail, state.depthFail, state.depthPass));
    if (!referenceDynamic_)
        KGL_CHECK(glStencilFuncSeparate(face, state.func, state.reference, state.readMask));
    KGL_CHECK(glStencilMaskSeparate(face, state.writeMask));
}

// GL_FRONT_AND_BACK passes both tests and updates both faces, each with its own function and read
// mask.
void GLDepthStencilState::BindStencilRefOnly(GLint reference, GLenum face) const {
    if (face != GL_BACK)
        KGL_CHECK(glStencilFuncSeparate(GL_FRONT, front_.func, reference, front_.readMask));
    if (face != GL_FRONT)
        KGL_CHECK(glStencilFuncSeparate(GL_BACK, back_.func, reference, back_.readMask));
}

// With the stencil test off, the mask in force stays. glClear obeys this mask too.
void GLDepthStencilState::BindStencilWriteMaskOnly() const {
    if (!stencilTest_) return;
    KGL_CHECK(glStencilMaskSeparate(GL_FRONT, front_.writeMask));
    KGL_CHECK(glStencilMaskSeparate(GL_BACK, back_.writeMask));
}

}  // namespace KGL
