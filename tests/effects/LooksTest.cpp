/*
 * Recomputes each look on the CPU, pixel by pixel, and compares that with what the GPU drew.
 * looks() maps a program's type to the pictures it reads and a formula; the formula gets a Point,
 * whose picture 0 is the frame and whose pictures 1 and up are the look's own, in the order of
 * their names. Two more tests check that half transparent input gives half the output, and how a
 * look fares when its pictures can't be found. Colours are doubles from 0 to 1 until the
 * comparison scales them to bytes.
 */
#include "kestrom/effects/looks/LookEffect.h"

#include <filesystem>
#include <map>
#include <set>

#include "kestrom/effects/PictureEffects.h"
#include "platform/Bundle.h"
#include "platform/ImageFile.h"
#include "tests/effects/EffectPictures.h"

namespace duzevuzuve {
namespace {

using Rgb = Eigen::Array3d;
using Rgba = Eigen::Array4d;

constexpr int kWidth = 60, kHeight = 40;
constexpr double kPi = 3.14159265;
constexpr int64_t kTime = 500000;  // of 2 s

Rgba opaque(const Rgb& c) {
    Rgba result;
    result << c, 1;
    return result;
}

double smoothstep(double from, double to, double x) {
    // The ends must differ, as the width of the range is the divisor.
    x = std::clamp((x - from) / (to - from), 0.0, 1.0);
    return x * x * (3 - 2 * x);
}

// Callers name T themselves, because their arguments are often unevaluated Eigen expressions whose
// types would not match each other.
template <class T>
T mix(const T& a, const T& b, double part) {
    return a * (1 - part) + b * part;
}

// What a look reads at one pixel; x and y are its texture coordinates.
struct Point {
    double x, y;
    const std::vector<platform::Image>* pictures;  // the frame, then the look's own

    // Between the four nearest texels, clamped at the edges.
    Rgb at(size_t picture, double u, double v) const {
        const platform::Image& image = (*pictures)[picture];
        const auto texel = [&](int column, int row) -> Rgb {
            column = std::clamp(column, 0, image.width - 1);
            row = std::clamp(row, 0, image.height - 1);
            const uint8_t* p = &image.rgba[(size_t(row) * image.width + column) * 4];
            return Rgb(p[0], p[1], p[2]) / 255;
        };
        // Texel centres lie at half steps, hence the 0.5. At u = 0 this gives -0.5, so column is
        // -1 with a weight of 0.5 for its neighbour, and clamping makes both of them texel 0.
        // Rounding must be floor(), since a plain cast would turn -0.5 into 0 and the weight
        // negative.
        u = u * image.width - 0.5, v = v * image.height - 0.5;
        const int column = int(std::floor(u)), row = int(std::floor(v));
        return mix<Rgb>(mix<Rgb>(texel(column, row), texel(column + 1, row), u - column),
                        mix<Rgb>(texel(column, row + 1), texel(column + 1, row + 1), u - column),
                        v - row);
    }
    // The frame has its bottom row at y = 0.
    Rgb frameAt(double u, double v) const { return at(0, u, 1 - v); }
    Rgb frame(double dx = 0, double dy = 0) const { return frameAt(x + dx, y + dy); }

    // Each channel does its own read at its own place and keeps just that channel of the texel.
    Rgb lookup(size_t picture, const Rgb& u, const Rgb& v) const {
        return {at(picture, u[0], v[0])[0], at(picture, u[1], v[1])[1], at(picture, u[2], v[2])[2]};
    }
    // One row of the picture holds the curves of all three channels, with the old value as the
    // column.
    Rgb curves(size_t picture, const Rgb& c, double row) const {
        return lookup(picture, c, Rgb::Constant(row));
    }
    // Here each channel has a row of its own, in the middle of one of three equal bands: 1/6, 1/2
    // and 5/6 of the height.
    Rgb bands(size_t picture, const Rgb& c) const {
        return lookup(picture, c, {0.16666, 0.5, 0.83333});
    }
    // Squared distance from the centre: 0 in the middle, 1 at the middle of an edge and 2 in a
    // corner.
    double distance() const { return (2 * x - 1) * (2 * x - 1) + (2 * y - 1) * (2 * y - 1); }
    // The distance chooses the column and the colour the row. Beyond a distance of 1 the clamping
    // in at() keeps reading the last column.
    Rgb vignette(size_t picture, const Rgb& c) const {
        return lookup(picture, Rgb::Constant(distance()), c);
    }
};

double luma(const Rgb& c, double r = 0.299, double g = 0.587, double b = 0.114) {
    return c[0] * r + c[1] * g + c[2] * b;
}
double luma3(const Rgb& c) {
    return luma(c, 0.3, 0.59, 0.11);
}

// The hue runs from 0 to 1 and must not leave that range, as it picks one of six sectors; exactly
// 1 is folded back to 0, or it would ask for a seventh. A third gives h = 2 and f = 0, so t equals
// p and the result is a shade of green. With no saturation the hue isn't looked at.
Rgb hsvToRgb(double hue, double saturation, double value) {
    if (saturation == 0) return Rgb::Constant(value);
    const double h = hue == 1 ? 0 : hue * 6, i = std::floor(h), f = h - i;
    const double p = value * (1 - saturation), q = value * (1 - saturation * f),
                 t = value * (1 - saturation * (1 - f));
    const Rgb sectors[] = {{value, t, p}, {q, value, p}, {p, value, t},
                           {p, q, value}, {t, p, value}, {value, p, q}};
    return sectors[int(i)];
}

Rgb sahara(Rgb c) {
    const Rgb sand(1, 0.891, 0.733);
    c = Rgb(c[0] * 0.843 + 0.157, c[1], c[2] * 0.882 + 0.118) * sand;
    // Red is at least 0.157 after the line above, so dividing by most works even for black. If all
    // channels are equal, delta is 0 and the hue becomes NaN, but the saturation is then 0 and
    // hsvToRgb() returns before it uses the hue.
    const double least = c.minCoeff(), most = c.maxCoeff(), delta = most - least;
    double hue = c[0] == most   ? (c[1] - c[2]) / delta
                 : c[1] == most ? 2 + (c[2] - c[0]) / delta
                                : 4 + (c[0] - c[1]) / delta;
    hue /= 6;
    // Red on top with more blue than green gives a negative hue: -0.5 / 6 becomes 0.917.
    if (hue < 0) hue += 1;
    c = hsvToRgb(hue, delta / most * 0.55, most);
    const double gray = luma(c, 0.212671, 0.715160, 0.072169);
    // Pushes each channel 1.65 times as far from the gray; the test clamps what leaves the range.
    return (gray + (c - gray) * 1.65) * sand;
}

Rgb sepia(const Rgb& c) {
    const double l = luma(c, 0.21, 0.72, 0.07), u = l + (1 - l) * 0.1171875;
    const Rgb tinted = u * (u + 2 * Rgb(0.419, 0.259, 0.047) * (1 - u));
    // A blend of the tinted colour and the plain luma with l * l as its weight, since (1 - l) * (l
    // + 1) is 1 - l * l. White therefore stays white, while black takes the tint, about (0.10,
    // 0.07, 0.02).
    return l * l * l + tinted * (1 - l) * (l + 1);
}

Rgb retro(Rgb v) {
    const double gray = luma(v);
    v = v * (v + 2 * gray * (1 - v));
    v = v * Rgb(0.984, 0.949, 0.639) * 0.588235;
    // Inverting, multiplying and inverting back can only brighten. Together the two such steps
    // lift black to about (0.19, 0.12, 0.27).
    v = 1 - (1 - Rgb(0.909, 0.396, 0.702) * 0.2) * (1 - v);
    return 1 - (1 - Rgb(0.035, 0.286, 0.914) * 0.168627) * (1 - v);
}

Rgb georgia(Rgb v) {
    v = v + (1 - v) * 0.2362;
    // A slope of about 1.68 around the middle. Only the upper end needs a limit: the line before
    // has raised black to 0.2362, which ends at about 0.06 here.
    v = ((v - 0.5) * std::tan(1.3149 * kPi / 4) + 0.5).min(1);
    return Rgb(v[0], v[1] * 0.87 + 0.13, v[2] * 0.439 + 0.561) * Rgb(0.981, 0.862, 0.686);
}

// The look's first picture, read at the pixel's own place, supplies the columns for the second,
// and the frame supplies the rows. The third then works as curves in bands.
Rgb overlayThenCurves(const Point& p) {
    return p.bands(3, p.lookup(2, p.at(1, p.x, p.y), p.frame()));
}

// Picture 1 holds five strips one above the other, read in the middle of each at 0.1, 0.3, 0.5,
// 0.7 and 0.9.
Rgb brannan(const Point& p) {
    Rgb v = p.curves(1, p.frame(), 0.1);
    // The factors of a row add up to 1 or nearly so: greys stay almost grey while colours move
    // further apart.
    v = Rgb(1.10515 * v[0] - 0.08805 * v[1] - 0.0171 * v[2],
            -0.04485 * v[0] + 1.06195 * v[1] - 0.0171 * v[2],
            -0.046 * v[0] - 0.0892 * v[1] + 1.1329 * v[2]);
    // The curve applies fully in the centre and fades out towards a distance of 1, beyond which v
    // stays as it is.
    v = mix<Rgb>(p.curves(1, v, 0.3), v, smoothstep(0, 1, p.distance()));
    v = p.curves(1, v, 0.5);
    v = mix<Rgb>(p.at(1, luma3(v), 0.7), v, 0.5);
    return p.curves(1, v, 0.9);
}

// Four strips this time, with their middles at 0.125, 0.375, 0.625 and 0.875.
Rgb earlybird(const Point& p) {
    Rgb v = p.curves(1, p.frame(), 0.125);
    v = mix<Rgb>(v, p.at(1, luma3(v), 0.375), 0.5);
    v = Rgb(1.2103 * v[0] - 0.1761 * v[1] - 0.0342 * v[2],
            -0.0897 * v[0] + 1.1239 * v[1] - 0.0342 * v[2],
            -0.091 * v[0] - 0.1774 * v[1] + 1.2658 * v[2]);
    v = p.vignette(2, v);
    // Weight of the colour without the third strip's curve: 0 in the centre, about 0.48 at the
    // middle of an edge, where 1 / 1.65 = 0.606 is 0.485 of the way to 1.25, and 1 in the corners.
    const double w = smoothstep(0, 1.25, std::pow(p.distance(), 1.35) / 1.65);
    return p.curves(1, mix<Rgb>(p.curves(1, v, 0.625), v, w), 0.875);
}

Rgb valencia(const Point& p) {
    const Rgb c = p.bands(1, p.frame());
    const Rgb t(1.1402 * c[0] - 0.1174 * c[1] - 0.0228 * c[2],
                -0.0598 * c[0] + 1.0826 * c[1] - 0.0228 * c[2],
                -0.061 * c[0] - 0.1186 * c[1] + 1.1772 * c[2]);
    return p.lookup(2, Rgb::Constant(luma3(t)), t);
}

// Pictures 1 and 2 each hold two things, one per half. 0.4961 * y stays inside the first half of
// picture 1 and 0.5 + 0.5 * t inside the second; the rows 1/12, 1/4 and 5/12 are three bands
// within the first half of picture 2, and 0.75 is the middle of its second.
Rgb hefe(const Point& p) {
    Rgb t = p.frame() * p.at(1, p.x, 0.4961 * p.y);
    t = p.lookup(2, t, {0.08333, 0.25, 0.41666});
    t = p.lookup(1, p.at(2, luma3(t), 0.75), 0.5 + 0.5 * t);
    return p.lookup(1, p.at(3, p.x, p.y), 0.5 + 0.5 * t);
}

Rgb sutro(const Point& p) {
    Rgb t = p.vignette(1, 0.498 * p.frame());
    const double m = luma3(t) - 0.03058;
    // The limits matter for the next lookup: black would have -0.0098 in green and blue, and 0.5 +
    // 0.5 * t would slip into the other half of picture 2.
    t = mix<Rgb>(t, Rgb(0.1019 + m, m, m), 0.32).max(0).min(1);
    t = p.lookup(2, p.at(1, p.x, 0.50195 + 0.498 * p.y), 0.5 + 0.5 * t);
    return p.bands(3, t * p.at(2, p.x, 0.4961 * p.y));
}

Rgb toaster(const Point& p) {
    // Picture 1 is read twice, its first half at the pixel's place and its second as a table.
    // Picture 2 likewise holds two sets of curves, at 0.25 and 0.75.
    Rgb t = p.lookup(1, p.at(1, p.x, 0.4961 * p.y), 0.5 + 0.5 * p.frame());
    t = p.vignette(3, p.curves(2, t, 0.25));
    return p.curves(2, t, 0.75);
}

// The table is a square of 8 x 8 tiles, one for each of 64 steps of blue, with red running across
// a tile and green down it. Blue 0.5 gives 31.5, so tile 31 (column 7, row 3) and tile 32 (column
// 0, row 4) count half each.
Rgb lookupTable(const Point& p) {
    const Rgb c = p.frame();
    const auto cell = [&](double n) {
        // Half a texel of inset at each side of a 64 texel tile, so that interpolation never
        // reaches into the neighbouring tile: red 1 lands on 63.5 / 512, the centre of the last
        // texel.
        const double inset = 0.5 / 512, side = 0.125 - 1. / 512;
        return p.at(1, std::fmod(n, 8) * 0.125 + inset + side * c[0],
                    std::floor(n / 8) * 0.125 + inset + side * c[1]);
    };
    const double blue = c[2] * 63;
    return mix<Rgb>(cell(std::floor(blue)), cell(std::ceil(blue)), blue - std::floor(blue));
}

Rgba emboss(const Point& p) {
    // Two Sobel kernels: i steps along x, so the first finds changes from left to right and the
    // second changes from bottom to top.
    const double kernel[] = {-1, -2, -1, 0, 0, 0, 1, 2, 1},
                 turned[] = {-1, 0, 1, -2, 0, 2, -1, 0, 1};
    Rgb h = Rgb::Zero(), v = Rgb::Zero();
    for (int i = -1, k = 0; i <= 1; ++i) {
        for (int j = -1; j <= 1; ++j, ++k) {
            // A step of 0.001 is 0.06 pixels at this width, so the differences come from the
            // interpolation between texels.
            h += kernel[k] * p.frame(0.001 * i, 0.001 * j);
            v += turned[k] * p.frame(0.001 * i, 0.001 * j);
        }
    }
    Rgba result;
    // Alpha is 0.85 and the frame's share is scaled to match; the strength of the edges is added
    // on top.
    result << 0.7 * ((h * h + v * v).sqrt() / 1.8).min(1) + 0.85 * p.frame(), 0.85;
    return result;
}

// Looks at two squares of 4 x 4 samples that meet in this pixel and takes the mean of the one
// whose colours vary less; on a tie the first wins.
Rgba oilpainting(const Point& p) {
    const auto quadrant = [&](int sign) {
        Rgb sum = Rgb::Zero(), squares = Rgb::Zero();
        for (int j = 0; j <= 3; ++j) {
            for (int k = 0; k <= 3; ++k) {
                const Rgb s = p.frame(sign * k * 0.003, sign * j * 0.003);
                sum += s, squares += s * s;
            }
        }
        const Rgb mean = sum / 16;
        // Mean of the squares minus square of the mean is the variance; abs() removes a tiny
        // negative from rounding.
        return std::pair{(squares / 16 - mean * mean).abs().sum(), mean};
    };
    const auto [scoreA, meanA] = quadrant(-1);
    const auto [scoreB, meanB] = quadrant(1);
    return opaque(scoreB < scoreA ? meanB : meanA);
}

// Lines repeat in fours: black, blue, green, red. The top row of 40 has y = 0.9875, so index is
// 987 and m is 3, which leaves red alone.
Rgba oldtv(const Point& p) {
    const int index = int(p.y * 1000), m = index % 4;
    Rgb a = Rgb::Zero();
    for (int i = 0; i < 4; ++i) a += p.frame(-m / 1000., -m / 1000. + i / 1000.) / 4;
    return opaque({m == 3 ? a[0] : 0, m == 2 ? a[1] : 0, m == 1 ? a[2] : 0});
}

Rgba sketch(const Point& p) {
    const double weights[3][3] = {{1, 2, 1}, {2, 4, 2}, {1, 2, 1}};
    double blur = 0;
    for (int a = -1; a <= 1; ++a) {
        for (int b = -1; b <= 1; ++b) {
            blur += weights[a + 1][b + 1] *
                    (1 - luma(p.frame(a / double(kWidth), b / double(kHeight))));
        }
    }
    const double A = luma(p.frame()) * 255, B = blur / 16 * 255;
    // 256 instead of 255 keeps the divisor above 0 where the blurred negative B is full. A flat
    // area gives 256 * A / (1 + A), so A = 100 becomes 253.5 and stays paper even after the next
    // line. With lighter neighbours and B = 100 it becomes 164, then 44, which is drawn as a dark
    // line.
    double t = A + A * B / (256 - B);
    t = t * std::pow(t / 255, 3);
    return opaque(t > 205 ? Rgb(Rgb(223, 202, 166) / 255) : Rgb::Constant(0.625 * t / 255));
}

Rgba billboard(const Point& p) {
    // Cells of 20 x 20 pixels, three across and two down in this picture; each takes its colour
    // from a single point at its corner.
    const double zx = 20. / kWidth, zy = 20. / kHeight;
    Rgb r = p.frameAt(std::floor(p.x / zx) * zx, std::floor(p.y / zy) * zy);
    const double px = p.x / zx - std::floor(p.x / zx) - 0.5,
                 py = p.y / zy - std::floor(p.y / zy) - 0.5;
    // Brightness comes in steps: a mean of 0.5 rounds up to two steps of 0.3 and gives a factor of
    // 0.9.
    r *= 0.3 * std::ceil(r.mean() / 0.3) + 0.3;
    Rgba result;
    // A round dot: px and py run from -0.5 to 0.5, and the squared distance fades from the cell's
    // colour to dark between radius 0.32 and 0.55.
    result << mix<Rgb>(r, Rgb::Constant(0.1), smoothstep(0.1025, 0.3025, px * px + py * py)), 1;
    return 0.7 * result;
}

// The order of the pictures is a contract with the formula: the first name is picture 1 there.
struct Look {
    std::vector<const char*> pictures;
    std::function<Rgba(const Point&)> formula;
};

// From a formula for the colour alone.
template <class F>
Look colors(F f, std::vector<const char*> pictures = {}) {
    return {std::move(pictures), [f](const Point& p) {
                // Formulas that take a Point read for themselves; the others get the frame's
                // colour at the pixel. Either way the result is opaque, so looks with an alpha of
                // their own build a Look directly.
                if constexpr (std::is_invocable_v<F, const Point&>) {
                    return opaque(f(p));
                } else {
                    return opaque(f(p.frame()));
                }
            }};
}

Look inBands(const char* picture) {
    return colors([](const Point& p) { return p.bands(1, p.frame()); }, {picture});
}

std::map<std::string, Look> looks() {
    const auto curvesThenVignette = [](const Point& p) {
        return p.vignette(2, p.bands(1, p.frame()));
    };
    // Fixed for the moment that the test draws: a quarter of the way and half a second in.
    // flashblack thus halves the colour here and flashwhite goes half way to white.
    const double progress = kTime / 2e6, seconds = kTime / 1e6;
    return {
        {"block", colors([](const Rgb& c) { return Rgb::Constant(c.mean() > 0.5); })},
        {"flashblack", colors([=](const Rgb& c) { return Rgb(c * (1 - 2 * progress)); })},
        {"flashwhite",
         colors([=](const Rgb& c) { return mix<Rgb>(c, Rgb::Ones(), 2 * progress); })},
        {"georgia", colors(georgia)},
        {"hdr", colors([](const Rgb& c) {
             return Rgb((c < 0.5).select(2 * c * c, 1 - 2 * (1 - c) * (1 - c)));
         })},
        {"japenstyle",
         colors([](const Rgb& c) { return Rgb(0.8 * c + Rgb(136, 177, 255) / 255 / 3); })},
        {"monochrome", colors([](const Rgb& c) { return Rgb::Constant(luma(c)); })},
        {"oldphoto", colors([](const Rgb& c) {
             return Rgb(luma(c, 0.393, 0.769, 0.189), luma(c, 0.349, 0.686, 0.168),
                        luma(c, 0.272, 0.534, 0.131));
         })},
        {"pink", colors([](const Rgb& c) { return Rgb(0.8 * c + Rgb(255, 198, 223) / 255 / 4); })},
        {"polaroid", colors([](const Rgb& c) {
             return Rgb(1.438 * c[0] - 0.122 * c[1] - 0.016 * c[2] - 0.03,
                        -0.062 * c[0] + 1.378 * c[1] - 0.016 * c[2] + 0.05,
                        -0.062 * c[0] - 0.122 * c[1] + 1.483 * c[2] - 0.02);
         })},
        {"retro", colors(retro)},
        {"sahara", colors(sahara)},
        {"sepia", colors(sepia)},
        {"vignette", colors([](const Point& p) {
             return Rgb(p.frame() * (1 - smoothstep(0.3, 0.8, std::hypot(p.x - 0.5, p.y - 0.5))));
         })},

        {"amaro", colors(overlayThenCurves, {"blackboard_1024", "overlay_map", "amaro_map"})},
        {"hudson", colors(overlayThenCurves, {"hudson_background", "overlay_map", "hudson_map"})},
        {"rise", colors(overlayThenCurves, {"blackboard_1024", "overlay_map", "rise_map"})},
        {"sierra", colors(overlayThenCurves, {"sierra_vignette", "overlay_map", "sierra_map"})},
        {"lomo", colors(curvesThenVignette, {"lomo_map", "vignette_map"})},
        {"walden", colors(curvesThenVignette, {"walden_map", "vignette_map"})},
        {"xproii", colors([](const Point& p) { return p.bands(1, p.vignette(2, p.frame())); },
                          {"xpro_map", "vignette_map"})},
        {"f1977", inBands("map_1977")},
        {"nashville", inBands("nashville_map")},
        {"lordkevin",
         colors([](const Point& p) { return p.curves(1, p.frame(), 0.5); }, {"kelvin_map"})},
        {"tonecurve",
         colors([](const Point& p) { return p.curves(1, p.frame(), 0); }, {"tonecurve256"})},
        {"valencia", colors(valencia, {"valencia_map", "valencia_gradient_map"})},
        {"brannan", colors(brannan, {"brannan_process_brannan_blowout_contrast_luma_screen"})},
        {"earlybird", colors(earlybird, {"early_bird_curves_overlay_map_blowout_earlybird_map",
                                         "vignette_map"})},
        {"hefe",
         colors(hefe, {"edge_burn_hefe_soft_light", "hefe_map_hefe_gradient_map", "hefe_metal"})},
        {"sutro",
         colors(sutro, {"vignette_map_sutro_metal", "soft_light_sutro_edge_burn", "sutro_curves"})},
        {"toaster",
         colors(toaster, {"toaster_metal_toaster_soft_light", "toaster_curves_toaster_color_shift",
                          "toaster_overlay_map_warm"})},
        {"lookup", colors(lookupTable, {"lookup_quillane"})},

        {"edge", colors([](const Point& p) {
             // Measures y from the other end, so the frame appears upside down.
             const auto at = [&](double x, double y) { return p.frameAt(p.x + x, 1 - p.y + y); };
             const Rgb n = at(0, 0.01) + at(0.01, 0) + at(0, -0.01) + at(-0.01, 0);
             // Mean of four neighbours minus the centre, which is 0 on flat ground and leaves (0 -
             // 0.005) * 5 + 0.05 = 0.025.
             return Rgb((0.25 * n - at(0, 0) - 0.005) * 5 + 0.05);
         })},
        {"emboss", {{}, emboss}},
        {"stdemboss",
         {{},
          [](const Point& p) {
              Rgba result;
              result << 2 * p.frame(-0.001, -0.001) - p.frame() - p.frame(0.001, 0.001), 0;
              // Adds to alpha as well: it starts at 0 and ends at 0.5, like the colour of flat
              // ground.
              return Rgba(result + 0.5);
          }}},
        {"oilpainting", {{}, oilpainting}},
        {"oldtv", {{}, oldtv}},
        {"sketch", {{}, sketch}},
        {"wave", colors([=](const Point& p) {
             const double y = 1 - p.y + 0.15 * std::sin(seconds + 3 * p.x);
             // Rows that the wave moves in from outside are black, not a repeat of the edge that
             // at() would give.
             return y < 0 || y > 1 ? Rgb(Rgb::Zero()) : p.frameAt(p.x, y);
         })},
        {"billboard", {{}, billboard}},
    };
}

class Looks : public EffectPictures {
protected:
    // Runs through many colours, smoothly, because some looks read between the pixels.
    std::shared_ptr<KGLTexture> rainbow(double alpha) {
        const auto picture = texture({kWidth, kHeight}, [=](uint32_t x, uint32_t y) {
            const double red = x / (kWidth - 1.), green = y / (kHeight - 1.);
            const double blue = 0.5 + 0.5 * std::sin(0.1 * x + 0.12 * y);
            std::array<uint8_t, 4> rgba;
            // Alpha takes part as the fourth value, so colours are multiplied by it already; the
            // flag below tells the texture so.
            std::ranges::transform(std::array{red, green, blue, 1.}, rgba.begin(),
                                   [=](double v) { return uint8_t(std::lround(v * alpha * 255)); });
            return rgba;
        });
        picture->premultiplied = true;
        return picture;
    }
};

TEST_F(Looks, FollowTheirFormulas) {
    const auto frame = rainbow(1);
    // A copy, because the draws below overwrite shown_. Reading the frame back from the GPU gives
    // the formulas the same bytes and row order as the results.
    const platform::Image shown = unchanged(frame.get());
    const auto expected = looks();
    // With the lookup of each type below, equal counts also catch an entry here that no program
    // matches.
    EXPECT_EQ(expected.size(), LookEffect::getPrograms().size());
    for (const FrameProgram& program : LookEffect::getPrograms()) {
        SCOPED_TRACE(program.type);
        ASSERT_TRUE(expected.contains(program.type)) << "looks() doesn't say what it does";
        const Look& look = expected.at(program.type);
        std::vector<platform::Image> pictures{shown};
        for (const char* name : look.pictures) {
            pictures.push_back(*platform::readImage(platform::Bundle::engine().findImage(name)));
        }
        LookEffect effect({}, program);
        effect.setInOutPoint(0, 2000000, true);
        draw(effect, frame.get(), kTime);

        int wrong = 0;  // steps in a formula may fall to either side of a pixel
        for (int y = 0; y < kHeight; ++y) {
            for (int x = 0; x < kWidth; ++x) {
                // The middle of the pixel, with y turned over because value() counts rows from the
                // top.
                const Point point{(x + 0.5) / kWidth, 1 - (y + 0.5) / kHeight, &pictures};
                const Rgba color = 255 * look.formula(point).max(0).min(1);
                for (int i = 0; i < 4; ++i) wrong += std::abs(value(x, y, i) - color[i]) > 3;
            }
        }
        // Fewer than 480 of the 9600 channel values may be off by more than 3 steps of 255.
        EXPECT_LT(wrong, kWidth * kHeight * 4 / 20);
    }
}

TEST_F(Looks, KeepTheColourOfSoftEdges) {
    // These can't halve along with their input: block compares with a fixed threshold, for
    // example, and japenstyle and pink add a fixed colour.
    const std::set<std::string> withColourOfTheirOwn{"block", "flashblack", "flashwhite",
                                                     "japenstyle", "pink"};
    const auto whole = rainbow(1), half = rainbow(0.5);
    for (const auto& table : {getColorLooks(), getPictureLooks()}) {
        for (const FrameProgram& program : table) {
            if (withColourOfTheirOwn.contains(program.type)) continue;
            LookEffect effect({}, program);
            const platform::Image opaque = draw(effect, whole.get());
            draw(effect, half.get());
            double difference = 0;
            for (size_t i = 0; i < opaque.rgba.size(); ++i) {
                // Colours carry their alpha, so at half alpha all four channels should be half of
                // the opaque result. The mean over the picture has to stay below one step.
                difference += std::abs(shown_.rgba[i] - opaque.rgba[i] / 2.);
            }
            EXPECT_LT(difference / double(opaque.rgba.size()), 1) << program.type;
        }
    }
}

TEST_F(Looks, PassTheFrameThroughWithoutTheirPictures) {
    registerPictureEffects();
    const auto frame = rainbow(1);
    const auto lomo = VideoEffect::CreateVideoEffect({}, "lomo");
    const platform::Image changed = draw(*lomo, frame.get());
    lomo->deleteGpuResource(&graphic);

    platform::Bundle& bundle = platform::Bundle::engine();
    // Remembered before the folder changes, as findImage() is what reveals it.
    const auto folder = std::filesystem::path(bundle.findImage("lomo_map")).parent_path();
    bundle.setFolder("/nowhere");
    EXPECT_EQ(draw(*lomo, frame.get()).rgba, unchanged(frame.get()).rgba);
    // Bundle::engine() hands out a shared object, so the real folder must come back for whatever
    // runs later. The same effect must then find its pictures again and repeat its first result.
    bundle.setFolder(folder);
    EXPECT_EQ(draw(*lomo, frame.get()).rgba, changed.rgba);
}

}  // namespace
}  // namespace duzevuzuve
