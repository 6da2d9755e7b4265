/*
 * Translates a rasterizer descriptor into OpenGL values once, in the constructor, and passes them
 * to GLStateManager at each Bind. Polygon modes other than Fill throw on construction, so Bind
 * deals with filled triangles alone.
 */
#include "kestrom/kgl/gles/GLRasterizerState.h"

#include <stdexcept>

#include "kestrom/kgl/gles/GLStateManager.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

GLRasterizerState::GLRasterizerState(const RasterizerDescriptor& desc)
    : cullFace_(GLTypes::Map(desc.cullMode)),
      frontFace_(desc.frontCCW ? GL_CCW : GL_CW),
      discard_(desc.discardEnabled),
      scissorTest_(desc.scissorTestEnabled),
      lineWidth_(desc.lineWidth),
      offsetFactor_(desc.depthBias.slopeFactor),
      offsetUnits_(desc.depthBias.constantFactor) {
    if (desc.polygonMode != PolygonMode::Fill)
        throw std::invalid_argument(
            "failed to map 'PolygonMode' to polygon offset mode (GL_POLYGON_OFFSET_FILL, "
            "GL_POLYGON_OFFSET_LINE, or GL_POLYGON_OFFSET_POINT)");
}

void GLRasterizerState::Bind(GLStateManager& manager) const {
    manager.SetFrontFace(frontFace_);
    manager.SetLineWidth(lineWidth_);
    manager.Set(GLState::RasterizerDiscard, discard_);
    manager.Set(GLState::ScissorTest, scissorTest_);
    manager.Set(GLState::CullFace, cullFace_ != 0);
    // 0 is no face that OpenGL accepts, so a face is set just while culling is on.
    if (cullFace_ != 0) manager.SetCullFace(cullFace_);
    // Either value alone turns the offset on: a slope factor of 0 with 2 units still shifts the
    // depth.
    const bool offset = offsetFactor_ != 0 || offsetUnits_ != 0;
    manager.Set(GLState::PolygonOffsetFill, offset);
    if (offset) manager.SetPolygonOffset(offsetFactor_, offsetUnits_);
}

}  // namespace KGL
