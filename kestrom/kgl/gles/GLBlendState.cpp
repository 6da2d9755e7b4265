/*
 * Translates a blend descriptor into OpenGL values once and sets them when bound. The constructor
 * stores either one target that serves all attachments or one for each, and that count decides
 * between the plain and the indexed OpenGL calls. Colour masks have a path of their own, because
 * they apply whether or not blending is on.
 */
#include "kestrom/kgl/gles/GLBlendState.h"

#include <algorithm>

#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLStateManager.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

GLBlendState::GLBlendState(const BlendDescriptor& desc, uint32_t numColorAttachments)
    : staticFactor_(IsStaticBlendFactorEnabled(desc)),
      factor_(desc.blendFactor),
      alphaToCoverage_(desc.alphaToCoverageEnabled) {
    // At least one target is kept even without colour attachments, because the count of 1 selects
    // the plain calls.
    const uint32_t count = desc.independentBlendEnabled
                               ? std::clamp(numColorAttachments, 1u, kMaxColorAttachments)
                               : 1;
    for (uint32_t i = 0; i < count; ++i) {
        targets_.push_back(Convert(desc.targets[i]));
        enabled_ |= desc.targets[i].blendEnabled;
    }
}

GLBlendState::Target GLBlendState::Convert(const BlendTargetDescriptor& desc) {
    // Blending is switched for all targets together, so a target without it keeps the factors one
    // and zero, which pass the source through unchanged.
    if (!desc.blendEnabled) return {.colorMask = desc.colorMask};
    return {.srcColor = GLTypes::Map(desc.srcColor),
            .dstColor = GLTypes::Map(desc.dstColor),
            .colorEquation = GLTypes::Map(desc.colorArithmetic),
            .srcAlpha = GLTypes::Map(desc.srcAlpha),
            .dstAlpha = GLTypes::Map(desc.dstAlpha),
            .alphaEquation = GLTypes::Map(desc.alphaArithmetic),
            .colorMask = desc.colorMask};
}

void GLBlendState::Bind(GLStateManager& manager) const {
    // The constant colour matters only to factors that refer to it.
    if (staticFactor_) manager.SetBlendColor(factor_);
    manager.Set(GLState::SampleAlphaToCoverage, alphaToCoverage_);
    manager.Set(GLState::Blend, enabled_);
    // Comes before the early return, since masks also limit draws that do not blend.
    BindColorMaskOnly();
    if (!enabled_) return;
    // The calls without an index set every draw buffer at once.
    if (targets_.size() == 1) {
        const Target& target = targets_.front();
        KGL_CHECK(glBlendFuncSeparate(target.srcColor, target.dstColor, target.srcAlpha,
                                      target.dstAlpha));
        KGL_CHECK(glBlendEquationSeparate(target.colorEquation, target.alphaEquation));
        return;
    }
    for (GLuint i = 0; i < targets_.size(); ++i) {
        const Target& target = targets_[i];
        KGL_CHECK(glBlendFuncSeparatei(i, target.srcColor, target.dstColor, target.srcAlpha,
                                       target.dstAlpha));
        KGL_CHECK(glBlendEquationSeparatei(i, target.colorEquation, target.alphaEquation));
    }
}

void GLBlendState::BindColorMaskOnly() const {
    if (targets_.size() == 1) {
        const auto& mask = targets_.front().colorMask;
        KGL_CHECK(glColorMask(mask.r, mask.g, mask.b, mask.a));
        return;
    }
    for (GLuint i = 0; i < targets_.size(); ++i) {
        const auto& mask = targets_[i].colorMask;
        KGL_CHECK(glColorMaski(i, mask.r, mask.g, mask.b, mask.a));
    }
}

}  // namespace KGL
