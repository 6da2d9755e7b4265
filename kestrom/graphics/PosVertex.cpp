/*
 * Describes vertices that carry nothing but a position, as three floats or two, under the same
 * attribute name.
 */
#include "kestrom/graphics/PosVertex.h"

namespace duzevuzuve {

KGL::VertexFormat Pos3DVertex::getVertexFormat() {
    KGL::VertexFormat format;
    format.AppendAttribute({"in_pos", KGL::Format::RGB32Float});
    return format;
}

KGL::VertexFormat Pos2DVertex::getVertexFormat() {
    KGL::VertexFormat format;
    format.AppendAttribute({"in_pos", KGL::Format::RG32Float});
    return format;
}

}  // namespace duzevuzuve
