#include "LookPictures.h"

#include <png.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <vector>

namespace {

// The value of one colour channel, 0 to 1, at a point of the picture: x and y from 0 to 1, y down.
using Picture = std::function<double(double x, double y, int channel)>;
using Rgb = std::array<double, 3>;

double smooth(double x) {
    x = std::clamp(x, 0.0, 1.0);
    return x * x * (3 - 2 * x);
}

// --- Curves: x is a channel's value, each row a set of curves.

struct Curve {
    double black = 0, white = 1;  // what the ends become
    double gamma = 1;             // below 1 brightens the middle
    double contrast = 0;          // 1 a full S

    double operator()(double x) const {
        x = std::pow(x, gamma);
        return black + (white - black) * std::lerp(x, smooth(x), contrast);
    }
};
using Row = std::array<Curve, 3>;

Row gray(const Curve& curve) {
    return {curve, curve, curve};
}

Picture curves(const std::vector<Row>& rows) {
    return [=](double x, double y, int channel) {
        return rows[size_t(y * double(rows.size()))][size_t(channel)](x);
    };
}

// A curve for red, one for green and one for blue, each in a row of its own.
Picture bands(const Curve& red, const Curve& green, const Curve& blue) {
    return curves({gray(red), gray(green), gray(blue)});
}

// --- Tables: how a layer's value x changes the frame's value y.

double overlay(double layer, double c, int) {
    return c < 0.5 ? 2 * layer * c : 1 - 2 * (1 - layer) * (1 - c);
}

double softLight(double layer, double c, int) {
    return (1 - 2 * layer) * c * c + 2 * layer * c;
}

// Here x is the squared distance from the frame's centre. The edges keep that much light.
Picture vignette(const Rgb& edge) {
    return [=](double x, double y, int channel) {
        return y * std::lerp(1.0, edge[size_t(channel)], smooth(x));
    };
}

// --- Pictures to lay over the frame. The blending tables leave it as it is where these are gray.

Picture glow(const Rgb& centre, const Rgb& corner) {
    return [=](double x, double y, int channel) {
        const double far = std::hypot(x - 0.5, y - 0.5) / std::sqrt(0.5);
        return std::lerp(centre[size_t(channel)], corner[size_t(channel)], smooth(far));
    };
}

// The same value for the same cell, without any order among cells.
double noise(int x, int y) {
    uint32_t h = uint32_t(x) * 374761393U + uint32_t(y) * 668265263U;
    h = (h ^ (h >> 13)) * 1274126177U;
    return double((h ^ (h >> 16)) & 0xffff) / 0xffff;
}

// Fine scratches from left to right over a glow.
Picture metal(const Picture& shine) {
    return [=](double x, double y, int channel) {
        const int row = int(y * 512);
        const double along = x * 12 + 12 * noise(row, 7), cell = std::floor(along);
        const double scratch =
            std::lerp(noise(int(cell), row), noise(int(cell) + 1, row), along - cell);
        return shine(x, y, channel) + 0.04 * (scratch - 0.5);
    };
}

// Two pictures above each other, 512 rows in all. A table below is read from exactly the middle on:
// its first row then stands in for the last one above.
Picture halves(const Picture& upper, const Picture& lower, bool tableBelow) {
    const double border = tableBelow ? 255. / 512 : 0.5;
    return [=](double x, double y, int channel) {
        return y < border ? upper(x, std::min(y * 512 / 255, 1.0), channel)
                          : lower(x, std::max(2 * y - 1, 0.0), channel);
    };
}

// --- All colours at once: 8 x 8 squares of red by green, one for each of 64 levels of blue.

Picture colorCube(const std::function<Rgb(const Rgb&)>& change) {
    return [=](double x, double y, int channel) {
        const double column = std::floor(x * 8), row = std::floor(y * 8);
        const auto level = [](double inSquare) { return (inSquare * 64 - 0.5) / 63; };
        return change(
            {level(x * 8 - column), level(y * 8 - row), (row * 8 + column) / 63})[size_t(channel)];
    };
}

// Teal shadows under warm lights.
Rgb quillane(const Rgb& c) {
    const double luma = 0.3 * c[0] + 0.59 * c[1] + 0.11 * c[2];
    const Rgb shadow{-0.12, 0.08, 0.2}, light{0.2, 0.04, -0.24};
    Rgb toned;
    for (size_t i = 0; i < 3; ++i) {
        const double tint = 2 * luma * (1 - luma) * std::lerp(shadow[i], light[i], smooth(luma));
        toned[i] = luma + 1.1 * (c[i] - luma) + tint;
    }
    return toned;
}

// --- Masks of transitions: the progress from which on the next clip shows at a point.

double blinds(double, double y, int) {
    return y * 10 - std::floor(y * 10);
}

double cells(double x, double y, int) {
    return noise(int(x * 24), int(y * 24));
}

// Grows from the centre.
double heart(double x, double y, int) {
    // The size of the heart (x² + y² - 1)³ = x² y³ whose outline goes through the point.
    const double px = 2 * x - 1, py = 0.9 - 2 * y;
    double low = 0, high = 4;
    for (int i = 0; i < 24; ++i) {
        const double size = (low + high) / 2, u = px / size, v = py / size;
        const bool inside = std::pow(u * u + v * v - 1, 3) < u * u * v * v * v;
        (inside ? high : low) = size;
    }
    return std::pow(high / 1.9, 0.75);
}

// Closes towards the centre.
double ring(double x, double y, int) {
    return 1 - std::hypot(x - 0.5, y - 0.5) / 0.64;
}

struct Named {
    const char* name;
    int width, height;
    Picture picture;
};

std::vector<Named> lookPictures() {
    const Picture burn = glow({1, 1, 1}, {0.55, 0.5, 0.52});
    const Row gradient{{{0.36, 0.66, 1, 0}, {0.34, 0.6, 1, 0}, {0.34, 0.5, 1, 0}}};
    const auto curvesOf = [](const char* name, const std::vector<Row>& rows) {
        return Named{name, 256, int(rows.size()), curves(rows)};
    };
    const auto bandsOf = [](const char* name, const Curve& red, const Curve& green,
                            const Curve& blue) {
        return Named{name, 256, 3, bands(red, green, blue)};
    };
    return {
        {"overlay_map", 256, 256, overlay},
        {"vignette_map", 256, 256, vignette({0.6, 0.6, 0.6})},
        {"blackboard_1024", 512, 512, glow({0.62, 0.6, 0.57}, {0.4, 0.4, 0.43})},
        {"hudson_background", 512, 512, glow({0.58, 0.62, 0.68}, {0.36, 0.4, 0.5})},
        {"sierra_vignette", 512, 512, glow({0.55, 0.54, 0.52}, {0.4, 0.38, 0.36})},
        {"hefe_metal", 512, 512, metal(glow({0.56, 0.54, 0.5}, {0.46, 0.45, 0.44}))},

        bandsOf("amaro_map", {0.03, 1, 0.95, 0.3}, {0.04, 1, 0.9, 0.2}, {0.13, 0.95, 0.9, 0}),
        bandsOf("hudson_map", {0.04, 0.94, 1.15, 0.3}, {0.05, 0.98, 1, 0.3}, {0.1, 1, 0.85, 0.2}),
        bandsOf("rise_map", {0.12, 1, 0.75, 0}, {0.08, 0.97, 0.88, 0}, {0.08, 0.8, 1.05, 0}),
        bandsOf("sierra_map", {0.14, 0.92, 1, 0}, {0.12, 0.9, 1.02, 0}, {0.14, 0.84, 1.05, 0}),
        bandsOf("lomo_map", {0, 1, 1, 0.9}, {0, 1, 1, 0.8}, {0.05, 0.92, 1, 0.3}),
        bandsOf("walden_map", {0.02, 0.96, 0.95, 0}, {0.08, 1, 0.85, 0}, {0.26, 0.8, 0.9, 0}),
        bandsOf("xpro_map", {0, 1, 1, 1}, {0.02, 1, 0.9, 0.7}, {0.16, 0.8, 1, 0}),
        bandsOf("map_1977", {0.2, 1, 0.9, 0}, {0.07, 0.86, 1.1, 0}, {0.16, 0.88, 1.05, 0}),
        bandsOf("nashville_map", {0.04, 1, 0.8, 0.2}, {0.05, 0.92, 1, 0}, {0.3, 0.76, 1, 0}),
        bandsOf("valencia_map", {0.09, 1, 0.92, 0}, {0.06, 0.96, 0.95, 0}, {0.12, 0.86, 1, 0}),
        bandsOf("sutro_curves", {0.07, 1, 0.8, 0.2}, {0.04, 0.94, 0.92, 0.2},
                {0.12, 0.95, 0.85, 0}),
        curvesOf("kelvin_map", {{{{0.12, 1, 0.6, 0}, {0, 0.92, 1, 0.1}, {0, 0.5, 1.2, 0}}}}),
        curvesOf("tonecurve256", {gray({0, 1, 0.95, 0.75})}),

        // Process, blowout, contrast, luma, screen.
        curvesOf("brannan_process_brannan_blowout_contrast_luma_screen",
                 {{{{0, 1, 1, 0.5}, {0, 0.97, 1, 0.4}, {0.1, 0.9, 1, 0.2}}},
                  gray({0.02, 1, 0.85, 0}),
                  gray({0, 1, 1, 0.6}),
                  {{{0, 1, 0.95, 0}, {0, 0.96, 1, 0}, {0, 0.82, 1.05, 0}}},
                  {{{0.05, 1, 1, 0}, {0.06, 0.97, 1, 0}, {0.07, 0.9, 1, 0}}}}),
        // Curves, overlay, blowout, colours.
        curvesOf("early_bird_curves_overlay_map_blowout_earlybird_map",
                 {{{{0.04, 1, 0.9, 0.2}, {0.03, 1, 0.95, 0.2}, {0.08, 0.93, 1, 0}}},
                  {{{0.02, 1, 0.8, 0.8}, {0, 0.98, 0.9, 0.8}, {0, 0.88, 1.05, 0.8}}},
                  gray({0.03, 1, 0.75, 0}),
                  {{{0.08, 1, 0.85, 0}, {0.06, 0.97, 0.92, 0}, {0.07, 0.86, 1.05, 0}}}}),
        // A curve a channel above, the gradient that luma picks a colour from below.
        curvesOf("hefe_map_hefe_gradient_map",
                 {gray({0, 1, 0.95, 0.6}), gray({0, 0.97, 1, 0.55}), gray({0.02, 0.88, 1.05, 0.5}),
                  gradient, gradient, gradient}),
        curvesOf("toaster_curves_toaster_color_shift",
                 {{{{0.05, 1, 0.9, 0.3}, {0.03, 0.98, 0.95, 0.3}, {0.07, 0.88, 1.05, 0.2}}},
                  {{{0.11, 1, 0.95, 0}, {0.06, 0.95, 0.95, 0}, {0.14, 0.8, 1, 0}}}}),

        // The frame's luma as x pulls its colours towards a warm gray.
        {"valencia_gradient_map", 256, 256,
         [](double x, double y, int channel) {
             const Rgb warm{1, 0.95, 0.85};
             return std::lerp(y, warm[size_t(channel)] * x, 0.2);
         }},
        {"edge_burn_hefe_soft_light", 256, 512, halves(burn, softLight, true)},
        {"vignette_map_sutro_metal", 256, 512,
         halves(vignette({0.8, 0.72, 0.78}), metal(glow({0.5, 0.48, 0.5}, {0.4, 0.38, 0.42})),
                false)},
        {"soft_light_sutro_edge_burn", 256, 512, halves(burn, softLight, true)},
        {"toaster_metal_toaster_soft_light", 256, 512,
         halves(metal(glow({0.64, 0.58, 0.52}, {0.42, 0.38, 0.44})), softLight, true)},
        {"toaster_overlay_map_warm", 256, 256, vignette({0.85, 0.62, 0.62})},
        {"lookup_quillane", 512, 512, colorCube(quillane)},

        {"mosaics_baiyechuang", 512, 512, blinds},
        {"dissolve_heart", 512, 512, heart},
        {"dissolve_mosaics_pic", 512, 512, cells},
        {"dissolve_round_reverse", 512, 512, ring},
    };
}

bool write(const std::string& path, const Named& drawn) {
    std::vector<uint8_t> rgb;
    for (int y = 0; y < drawn.height; ++y) {
        for (int x = 0; x < drawn.width; ++x) {
            for (int channel = 0; channel < 3; ++channel) {
                const double value =
                    drawn.picture((x + 0.5) / drawn.width, (y + 0.5) / drawn.height, channel);
                rgb.push_back(uint8_t(std::lround(std::clamp(value, 0.0, 1.0) * 255)));
            }
        }
    }
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png_uint_32(drawn.width);
    png.height = png_uint_32(drawn.height);
    png.format = PNG_FORMAT_RGB;
    return png_image_write_to_file(&png, path.c_str(), 0, rgb.data(), 0, nullptr);
}

}  // namespace

bool writeLookPictures(const std::string& folder) {
    return std::ranges::all_of(lookPictures(), [&](const Named& drawn) {
        return write(folder + "/" + drawn.name + ".png", drawn);
    });
}
