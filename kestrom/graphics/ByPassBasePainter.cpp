/*
 * Wraps a subclass's filterColor() into a complete fragment shader that calls it for each pixel.
 */
#include "kestrom/graphics/ByPassBasePainter.h"

namespace duzevuzuve {

ShaderProgramCreateInfo ByPassBasePainter::getShaderProgramCreateInfo() {
    // Has to lead the source: GLSL ES fragment shaders have no default precision for floats.
    const std::string precision = "precision " + getShaderPrecision() + " float;\n";
    return {.vertexShader = bypass_vertex_shader,
            .fragmentShader = precision + "varying vec2 uv;\n" + getShaderFilterColor() +
                              "void main() { gl_FragColor = filterColor(uv); }\n",
            .vertexFormat = getVertexFormat()};
}

}  // namespace duzevuzuve
