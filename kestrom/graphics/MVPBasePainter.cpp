/*
 * Builds the vertex and fragment programs for quads placed by a matrix and an offset. The fixed
 * texts below surround two functions that come from virtual methods: uvTransform in the vertex
 * program and filterColor in the fragment program. Both texts branch on __VERSION__, so a subclass
 * may choose either generation of GLSL through its version line.
 */
#include "kestrom/graphics/MVPBasePainter.h"

namespace duzevuzuve {
namespace {

constexpr char kVertexInterface[] = R"(
#if __VERSION__ < 300
attribute vec3 in_pos;
attribute vec2 in_uv;
varying vec2 uv;
#else
in vec3 in_pos;
in vec2 in_uv;
out vec2 uv;
#endif
uniform mat4 mvp;
uniform vec3 offset;
)";

// The offset is added after the matrix, in clip space: with w at 1, an x offset of 0.5 shifts the
// quad by a quarter of the target's width.
constexpr char kVertexMain[] = R"(
void main() {
    gl_Position = mvp * vec4(in_pos, 1.0) + vec4(offset, 0.0);
    uv = uvTransform(in_uv);
}
)";

constexpr char kFragmentInterface[] = R"(
#if __VERSION__ < 300
varying vec2 uv;
#define fragColor gl_FragColor
#else
in vec2 uv;
out vec4 fragColor;
#endif
)";

constexpr char kFragmentMain[] = R"(
void main() { fragColor = filterColor(uv); }
)";

}  // namespace

MVPBasePainter::MVPBasePainter() {
    uniforms_.addUniformValue("mvp", &mvp_);
    uniforms_.addUniformValue("offset", &offset_);
}

// Leaves the offset as it was.
void MVPBasePainter::setMVP(const Eigen::Matrix4f* matrix) {
    mvp_.value = matrix ? *matrix : Eigen::Matrix4f::Identity();
}

void MVPBasePainter::setMVP(const Eigen::Matrix4f* matrix, const Eigen::Vector3f& offset) {
    setMVP(matrix);
    offset_ = offset;
}

void MVPBasePainter::resetUniforms() {
    setMVP(nullptr, Eigen::Vector3f::Zero());
}

std::string MVPBasePainter::getShaderUVTransform() const {
    return "vec2 uvTransform(vec2 iuv) { return iuv; }\n";
}

ShaderProgramCreateInfo MVPBasePainter::getShaderProgramCreateInfo() {
    // GLSL wants the version line ahead of any statement, so it comes before the precision.
    const std::string head = getShaderVersion() + "precision " + getShaderPrecision() + " float;\n";
    return {.vertexShader = head + kVertexInterface + getShaderUVTransform() + kVertexMain,
            .fragmentShader = head + kFragmentInterface + getShaderFilterColor() + kFragmentMain,
            .vertexFormat = getVertexFormat()};
}

}  // namespace duzevuzuve
