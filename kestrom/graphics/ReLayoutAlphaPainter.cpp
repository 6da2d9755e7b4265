/*
 * Samples the frame twice, once for colour and once for alpha, and joins both in one fragment
 * program.
 */
#include "kestrom/graphics/ReLayoutAlphaPainter.h"

namespace duzevuzuve {

ReLayoutAlphaPainter::ReLayoutAlphaPainter() {
    uniforms_.addUniformValue("tex", &tex_);
    addSwitch("mode", &mode_);
    addSwitch("premultied", &premultied_);
}

// In mode 1, x = 0.5 reads colour at 0.75 and alpha at 0.25; mode 0 keeps the texture's own alpha.
std::string ReLayoutAlphaPainter::getShaderFilterColor() const {
    return R"(
uniform sampler2D tex;

vec4 filterColor(vec2 tuv) {
    vec2 part = vec2(mode == 1 ? 0.5 : 1.0, mode == 2 ? 0.5 : 1.0);
    vec4 color = texture2D(tex, tuv * part + (1.0 - part));
    if (mode != 0) color.a = texture2D(tex, tuv * part).g;
    return premultied == 1 && color.a > 0.0 ? straight(color) : color;
}
)";
}

}  // namespace duzevuzuve
