/*
 * Builds the table of looks that find their colours in prepared pictures. withPictures() puts
 * shared helpers before a look's own code and passes both to colorShader(), which adds main().
 * Each entry pairs such a program with the numbers of its pictures; several entries share a
 * program and differ only in those numbers. The frame is tex0, so the pictures follow from tex1 on
 * in the order listed.
 */
#include "kestrom/effects/looks/LookEffect.h"

namespace duzevuzuve {
namespace {

// The pictures hold curves, which take a channel's value as x and lie in rows, and tables, which
// answer for two values.
std::string withPictures(const std::string& look) {
    // lookup() takes an x and a y for each channel. With rows as y, red, green and blue each read
    // a curve of their own, in the middle of the lower, middle and upper third; curves() instead
    // sends all three through one row. vignette() uses the distance from the centre as x and the
    // colour as y, so the same colour can come out differently towards the rim.
    return colorShader(R"(
const vec3 rows = vec3(0.16666, 0.5, 0.83333);  // of three curves, one a channel
const vec3 lumas = vec3(0.3, 0.59, 0.11);

vec3 curves(sampler2D picture, vec3 c, float row) { return lookup(picture, c, vec3(row)); }

// 0 in the centre, 1 in the middle of each edge, 2 in the corners.
float fromCentre() {
    vec2 p = 2.0 * uv - 1.0;
    return dot(p, p);
}
vec3 vignette(sampler2D picture, vec3 c) { return lookup(picture, vec3(fromCentre()), c); }
)" + look);
}

// A picture over the frame, a table that blends both, then the colours.
const std::string kOverlay = withPictures(R"(
vec3 look(vec3 c) {
    c = lookup(tex2, texture2D(tex1, uv).rgb, c);
    return lookup(tex3, c, rows);
}
)");

// The curves come first and the vignette works on their result; "xproii" does it the other way
// round, so the two can't share a program.
const std::string kCurvesAndVignette = withPictures(R"(
vec3 look(vec3 c) { return vignette(tex2, lookup(tex1, c, rows)); }
)");

const std::string kCurves = withPictures("vec3 look(vec3 c) { return lookup(tex1, c, rows); }");

}  // namespace

std::vector<FrameProgram> getPictureLooks() {
    // The numbers must match the samplers a program reads: "rise" has 0 as tex1, 1 as tex2 and 19
    // as tex3. A mat3 is written column by column; in those here each output channel's factors add
    // up to about 1, as in 1.1402 - 0.1174 - 0.0228, so greys stay grey. Some pictures hold two
    // things, one per half: 0.4961 * uv.y stays in the lower half and 0.5 + 0.5 * c in the upper.
    // In "lookup" a blue of 0.5 gives 31.5, an even mix of level 31 (column 7, row 3) and level 32
    // (column 0, row 4).
    return {
        {"amaro", kOverlay, {0, 1, 2}},
        {"hudson", kOverlay, {12, 13, 14}},
        {"rise", kOverlay, {0, 1, 19}},
        {"sierra", kOverlay, {20, 1, 21}},
        {"lomo", kCurvesAndVignette, {15, 6}},
        {"walden", kCurvesAndVignette, {31, 6}},
        {"f1977", kCurves, {8}},
        {"nashville", kCurves, {18}},
        {"lordkevin", withPictures("vec3 look(vec3 c) { return curves(tex1, c, 0.5); }"), {17}},
        {"tonecurve", withPictures("vec3 look(vec3 c) { return curves(tex1, c, 0.0); }"), {28}},
        {"xproii",
         withPictures(R"(
vec3 look(vec3 c) { return lookup(tex1, vignette(tex2, c), rows); }
)"),
         {32, 6}},
        {"valencia",
         withPictures(R"(
vec3 look(vec3 c) {
    c = mat3(1.1402, -0.0598, -0.061, -0.1174, 1.0826, -0.1186, -0.0228, -0.0228, 1.1772) *
        lookup(tex1, c, rows);
    return lookup(tex2, vec3(dot(c, lumas)), c);
}
)"),
         {29, 30}},
        {"brannan",
         withPictures(R"(
vec3 look(vec3 c) {
    c = mat3(1.10515, -0.04485, -0.046, -0.08805, 1.06195, -0.0892, -0.0171, -0.0171, 1.1329) *
        curves(tex1, c, 0.1);
    c = mix(curves(tex1, c, 0.3), c, smoothstep(0.0, 1.0, fromCentre()));
    c = curves(tex1, c, 0.5);
    c = mix(curves(tex1, vec3(dot(c, lumas)), 0.7), c, 0.5);
    return curves(tex1, c, 0.9);
}
)"),
         {3}},
        {"earlybird",
         withPictures(R"(
vec3 look(vec3 c) {
    c = curves(tex1, c, 0.125);
    c = mat3(1.2103, -0.0897, -0.091, -0.1761, 1.1239, -0.1774, -0.0342, -0.0342, 1.2658) *
        mix(c, curves(tex1, vec3(dot(c, lumas)), 0.375), 0.5);
    c = vignette(tex2, c);
    float rim = smoothstep(0.0, 1.25, pow(fromCentre(), 1.35) / 1.65);
    c = mix(curves(tex1, c, 0.625), c, rim);
    return curves(tex1, c, 0.875);
}
)"),
         {7, 6}},
        {"hefe",
         withPictures(R"(
vec3 softLight(vec3 layer, vec3 c) { return lookup(tex1, layer, 0.5 + 0.5 * c); }

vec3 look(vec3 c) {
    c *= texture2D(tex1, vec2(uv.x, 0.4961 * uv.y)).rgb;
    c = lookup(tex2, c, vec3(0.08333, 0.25, 0.41666));
    c = softLight(texture2D(tex2, vec2(dot(c, lumas), 0.75)).rgb, c);
    return softLight(texture2D(tex3, uv).rgb, c);
}
)"),
         {9, 10, 11}},
        {"sutro",
         withPictures(R"(
vec3 look(vec3 c) {
    c = vignette(tex1, 0.498 * c);
    float gray = dot(c, lumas) - 0.03058;
    c = clamp(mix(c, vec3(0.1019 + gray, gray, gray), 0.32), 0.0, 1.0);
    vec3 metal = texture2D(tex1, vec2(uv.x, 0.50195 + 0.498 * uv.y)).rgb;
    c = lookup(tex2, metal, 0.5 + 0.5 * c) * texture2D(tex2, vec2(uv.x, 0.4961 * uv.y)).rgb;
    return lookup(tex3, c, rows);
}
)"),
         {22, 23, 24}},
        {"toaster",
         withPictures(R"(
vec3 look(vec3 c) {
    c = lookup(tex1, texture2D(tex1, vec2(uv.x, 0.4961 * uv.y)).rgb, 0.5 + 0.5 * c);
    return curves(tex2, vignette(tex3, curves(tex2, c, 0.25)), 0.75);
}
)"),
         {25, 26, 27}},
        {"lookup",
         withPictures(R"(
// 64 levels of blue, 8 a row, each a square of red by green. Its outer half texels stay unread, so
// that a level doesn't mix with its neighbour.
vec3 level(float blue, vec3 c) {
    vec2 corner = vec2(mod(blue, 8.0), floor(blue / 8.0)) / 8.0;
    return texture2D(tex1, corner + 0.5 / 512.0 + (0.125 - 1.0 / 512.0) * c.rg).rgb;
}

vec3 look(vec3 c) {
    float blue = 63.0 * c.b;
    return mix(level(floor(blue), c), level(ceil(blue), c), fract(blue));
}
)"),
         {16}},
    };
}

}  // namespace duzevuzuve
