/*
 * Builds the table of looks that redraw the frame from samples taken beside the pixel or away from
 * it. Each entry is a whole program with its own main(), so each decides for itself what alpha it
 * writes. Sampling distances are mostly fractions of the frame and so grow with it, while "sketch"
 * and "billboard" go by the resolution and count in pixels. After the list is built, one loop
 * marks all the entries as reading around the pixel.
 */
#include "kestrom/effects/looks/LookEffect.h"

namespace duzevuzuve {

// Some of these keep less alpha than colour: over black, which is what a film lies on, they show as
// meant, and over other pictures they add light.
std::vector<FrameProgram> getDrawnLooks() {
    // On an even area "edge" leaves (0 - 0.005) * 5 + 0.05 = 0.025, nearly black, "emboss" 0.85 of
    // the picture, and "stdemboss" 2c - c - c + 0.5, a mid grey. The loops of "oilpainting" take 4
    // by 4 samples a square, so count must change with their bounds; the spread is the mean of the
    // squares less the square of the mean. In "oldtv" the four lines of a group sum the same four
    // rows, since i - m starts from the group's lowest line.
    std::vector<FrameProgram> looks{
        {"edge", R"(
vec4 at(float x, float y) { return texture2D(tex0, vec2(uv.x + x, 1.0 - uv.y + y)); }

void main() {
    const float far = 0.01;
    vec4 around = at(0.0, far) + at(far, 0.0) + at(0.0, -far) + at(-far, 0.0);
    vec4 edge = 0.25 * around - at(0.0, 0.0);
    gl_FragColor = vec4((edge.rgb - 0.005) * 5.0 + 0.05, 1.0);
}
)"},
        {"emboss", R"(
// A step that would leave the frame isn't taken.
vec4 at(float x, float y) {
    vec2 p = uv + 0.001 * vec2(x, y);
    return texture2D(tex0, mix(uv, p, step(0.0, p) * step(p, vec2(1.0))));
}

void main() {
    vec4 a = at(-1.0, -1.0), b = at(-1.0, 0.0), c = at(-1.0, 1.0);
    vec4 d = at(0.0, -1.0), e = at(0.0, 1.0);
    vec4 f = at(1.0, -1.0), g = at(1.0, 0.0), h = at(1.0, 1.0);
    vec4 across = f + 2.0 * g + h - a - 2.0 * b - c;
    vec4 up = c + 2.0 * e + h - a - 2.0 * d - f;
    vec4 edge = clamp(sqrt(across * across + up * up) / 1.8, 0.0, 1.0);
    gl_FragColor = 0.7 * edge + 0.85 * texture2D(tex0, uv);
}
)"},
        {"stdemboss", R"(
void main() {
    gl_FragColor = 2.0 * texture2D(tex0, uv - 0.001) - texture2D(tex0, uv) -
                   texture2D(tex0, uv + 0.001) + 0.5;
}
)"},
        {"oilpainting", R"(
// Of two squares that meet in the pixel, the mean of the more even one.
void main() {
    const float count = 16.0;
    vec3 below = vec3(0.0), belowSquares = vec3(0.0), above = vec3(0.0), aboveSquares = vec3(0.0);
    for (int j = 0; j <= 3; ++j) {
        for (int k = 0; k <= 3; ++k) {
            vec2 far = 0.003 * vec2(float(k), float(j));
            vec3 a = texture2D(tex0, uv - far).rgb, b = texture2D(tex0, uv + far).rgb;
            below += a;
            belowSquares += a * a;
            above += b;
            aboveSquares += b * b;
        }
    }
    below /= count;
    above /= count;
    float belowSpread = dot(abs(belowSquares / count - below * below), vec3(1.0));
    float aboveSpread = dot(abs(aboveSquares / count - above * above), vec3(1.0));
    gl_FragColor = vec4(aboveSpread < belowSpread ? above : below, 1.0);
}
)"},
        {"oldtv", R"(
// From below, each four lines are black, blue, green and red.
void main() {
    const float line = 0.001;
    float m = mod(floor(uv.y / line), 4.0);
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 4; ++i) {
        sum += texture2D(tex0, uv + line * vec2(-m, float(i) - m)).rgb;
    }
    vec3 shown = vec3(m == 3.0, m == 2.0, m == 1.0);
    gl_FragColor = vec4(shown * sum / 4.0, texture2D(tex0, uv).a);
}
)"},
        {"sketch", R"(
float gray(float x, float y, vec2 far) {
    vec4 c = texture2D(tex0, uv + far * vec2(x, y));
    return dot(straight(c).rgb, vec3(0.299, 0.587, 0.114));
}

void main() {
    float side = min(resolution.x, resolution.y);
    vec2 far = (side > 720.0 ? 3.0 : side > 480.0 ? 2.0 : 1.0) / resolution;
    float centre = gray(0.0, 0.0, far);
    float sides = gray(-1.0, 0.0, far) + gray(0.0, -1.0, far) + gray(0.0, 1.0, far) +
                  gray(1.0, 0.0, far);
    float corners = gray(-1.0, -1.0, far) + gray(-1.0, 1.0, far) + gray(1.0, -1.0, far) +
                    gray(1.0, 1.0, far);
    float blurred = 255.0 * (1.0 - (corners + 2.0 * sides + 4.0 * centre) / 16.0);

    float drawn = centre + centre * blurred / (256.0 - blurred);
    drawn *= drawn * drawn * drawn;
    vec3 color = drawn > 205.0 / 255.0 ? vec3(223.0, 202.0, 166.0) / 255.0 : vec3(0.625 * drawn);
    gl_FragColor = multiplied(vec4(color, texture2D(tex0, uv).a));
}
)"},
        {"wave", R"(
void main() {
    float y = 1.0 - uv.y + 0.15 * sin(seconds + 3.0 * uv.x);
    gl_FragColor = y > 1.0 || y < 0.0 ? vec4(0.0, 0.0, 0.0, 1.0) : texture2D(tex0, vec2(uv.x, y));
}
)"},
        {"billboard", R"(
// Round lamps, 20 pixels apart, in few steps of brightness.
void main() {
    vec2 lamp = uv * resolution / 20.0;
    vec3 c = texture2D(tex0, floor(lamp) * 20.0 / resolution).rgb;
    c *= 0.3 * ceil((c.r + c.g + c.b) / 3.0 / 0.3) + 0.3;
    vec2 p = fract(lamp) - 0.5;
    float rim = smoothstep(0.1025, 0.3025, dot(p, p));
    gl_FragColor = 0.7 * vec4(mix(c, vec3(0.1), rim), 1.0);
}
)"},
    };
    // "sketch" brightens each grey by its inverted, blurred surroundings. Dividing by 256 -
    // blurred can't hit zero, as blurred ends at 255. An even grey of 0.5 has blurred 127.5, gives
    // about 0.996 and, after the fourth power, 0.98: above 205/255, so it gets the paper's colour.
    // A pixel darker than its neighbours falls below and becomes a line. In "billboard" a mean of
    // 0.5 is rounded up to two steps of 0.3, which makes the factor 0.9. The flag is set here for
    // the whole list, so that a new entry can't miss it.
    for (FrameProgram& look : looks) look.readsAround = true;
    return looks;
}

}  // namespace duzevuzuve
