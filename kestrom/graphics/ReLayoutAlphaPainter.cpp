#include "kestrom/graphics/ReLayoutAlphaPainter.h"

namespace duzevuzuve {

ReLayoutAlphaPainter::ReLayoutAlphaPainter() {
    uniforms_.addUniformValue("tex", &tex_);
    addSwitch("leftright", &leftright_);
    addSwitch("premultied", &premultied_);
}

std::string ReLayoutAlphaPainter::getShaderFilterColor() const {
    return R"(
uniform sampler2D tex;

vec4 filterColor(vec2 tuv) {
    vec2 part = leftright == 1 ? vec2(0.5, 1.0) : vec2(1.0, 0.5);
    vec3 color = texture2D(tex, tuv * part + (1.0 - part)).rgb;
    float alpha = texture2D(tex, tuv * part).g;
    return vec4(premultied == 1 ? min(color, alpha) : color * alpha, alpha);
}
)";
}

}  // namespace duzevuzuve
