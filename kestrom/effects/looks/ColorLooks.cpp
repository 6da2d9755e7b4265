/*
 * Builds the table of looks that work out each pixel from its own colour, in some cases with its
 * place in the frame or the progress. Some entries are whole programs, while those made by
 * colorShader() only supply look() and leave the alpha handling to the shared main(). flash() and
 * tint() write programs that differ in a colour alone.
 */
#include "kestrom/effects/looks/LookEffect.h"

namespace duzevuzuve {
namespace {

// To one colour in the middle of the effect's time, and back.
std::string flash(const std::string& color) {
    // The colour's weight is 1 - |2 * progress - 1|: 0 at the start, 0.5 at progress 0.25, 1 at
    // 0.5 and 0 again at the end. The argument is a single number, used for red, green and blue
    // alike.
    return R"(
void main() {
    gl_FragColor = mix(texture2D(tex0, uv), vec4(vec3()" +
           color + R"(), 1.0), 1.0 - abs(2.0 * progress - 1.0));
}
)";
}

// A colour over the whole frame, through which the picture shows.
std::string tint(const std::string& color) {
    // The argument must be a vec4 expression, as it is added to the pixel with its alpha. For
    // "pink" it is about (0.25, 0.19, 0.22, 0.25), so black turns into a dark pink and white goes
    // beyond 1 in red.
    return "void main() { gl_FragColor = 0.8 * texture2D(tex0, uv) + " + color + "; }";
}

}  // namespace

std::vector<FrameProgram> getColorLooks() {
    // "block" compares the mean with 0.5: (0.9, 0.5, 0.2) has 0.533 and turns white. "hdr" bends
    // each channel away from the middle: 0.25 becomes 0.125 and 0.75 becomes 0.875. In "sahara"
    // the mix by 0.55 first pulls the colour towards its largest channel, then the one by 1.65
    // goes past its end and strengthens what is left. "vignette" is untouched up to 0.3 from the
    // centre; a corner, at 0.707, keeps about 9 percent of its brightness.
    return {
        {"block", R"(
void main() {
    vec4 c = texture2D(tex0, uv);
    gl_FragColor = vec4(vec3((c.r + c.g + c.b) / 3.0 > 0.5), 1.0);
}
)"},
        {"flashblack", flash("0.0")},
        {"flashwhite", flash("1.0")},
        {"georgia", colorShader(R"(
vec3 look(vec3 c) {
    const float contrast = 1.3149, pi = 3.14159265;
    c += (1.0 - c) * 0.2362;
    c = min((c - 0.5) * tan(contrast * pi / 4.0) + 0.5, 1.0);
    c.gb = c.gb * vec2(0.87, 0.439) + vec2(0.13, 0.561);
    return c * vec3(0.981, 0.862, 0.686);
}
)")},
        {"hdr", colorShader(R"(
vec3 look(vec3 c) {
    vec3 rest = 1.0 - c;
    return mix(2.0 * c * c, 1.0 - 2.0 * rest * rest, step(0.5, c));
}
)")},
        {"japenstyle", tint("vec4(136.0, 177.0, 255.0, 255.0) / 255.0 / 3.0")},
        {"monochrome", colorShader(R"(
vec3 look(vec3 c) { return vec3(dot(c, vec3(0.299, 0.587, 0.114))); }
)")},
        {"oldphoto", colorShader(R"(
vec3 look(vec3 c) {
    return vec3(dot(c, vec3(0.393, 0.769, 0.189)), dot(c, vec3(0.349, 0.686, 0.168)),
                dot(c, vec3(0.272, 0.534, 0.131)));
}
)")},
        {"pink", tint("vec4(255.0, 198.0, 223.0, 255.0) / 255.0 / 4.0")},
        {"polaroid", colorShader(R"(
vec3 look(vec3 c) {
    return vec3(dot(c, vec3(1.438, -0.122, -0.016)), dot(c, vec3(-0.062, 1.378, -0.016)),
                dot(c, vec3(-0.062, -0.122, 1.483))) + vec3(-0.03, 0.05, -0.02);
}
)")},
        {"retro", colorShader(R"(
vec3 screen(vec3 c, vec3 light) { return 1.0 - (1.0 - light) * (1.0 - c); }

vec3 look(vec3 c) {
    float gray = dot(c, vec3(0.299, 0.587, 0.114));
    c *= c + 2.0 * gray * (1.0 - c);
    c *= 0.588235 * vec3(0.984, 0.949, 0.639);
    c = screen(c, 0.2 * vec3(0.909, 0.396, 0.702));
    return screen(c, 0.168627 * vec3(0.035, 0.286, 0.914));
}
)")},
        {"sahara", colorShader(R"(
vec3 look(vec3 c) {
    const vec3 sand = vec3(1.0, 0.891, 0.733);
    c.rb = c.rb * vec2(0.843, 0.882) + vec2(0.157, 0.118);
    c *= sand;
    c = mix(vec3(max(max(c.r, c.g), c.b)), c, 0.55);
    c = mix(vec3(dot(c, vec3(0.212671, 0.715160, 0.072169))), c, 1.65);
    return c * sand;
}
)")},
        {"sepia", colorShader(R"(
vec3 look(vec3 c) {
    float luma = dot(c, vec3(0.21, 0.72, 0.07));
    float bright = luma + (1.0 - luma) * 0.1171875;
    vec3 tinted = bright * (bright + 2.0 * vec3(0.419, 0.259, 0.047) * (1.0 - bright));
    return luma * luma * luma + tinted * (1.0 - luma) * (luma + 1.0);
}
)")},
        {"vignette", R"(
void main() {
    vec4 c = texture2D(tex0, uv);
    gl_FragColor = vec4(c.rgb * (1.0 - smoothstep(0.3, 0.8, distance(uv, vec2(0.5)))), c.a);
}
)"},
    };
}

}  // namespace duzevuzuve
