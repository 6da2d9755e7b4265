// Draws the pictures that the engine brings along: make_resources FOLDER

#include <png.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <limits>
#include <numbers>
#include <string>
#include <vector>

#include "LookPictures.h"

namespace {

struct Point {
    double x, y;  // y grows downwards
};

// Below 0 inside the outline.
double signedDistance(const std::vector<Point>& outline, Point p) {
    double nearest = std::numeric_limits<double>::max();
    bool inside = false;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Point a = outline[i], b = outline[(i + 1) % outline.size()];
        const double dx = b.x - a.x, dy = b.y - a.y;
        const double along =
            std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / (dx * dx + dy * dy), 0.0, 1.0);
        nearest = std::min(nearest, std::hypot(a.x + along * dx - p.x, a.y + along * dy - p.y));
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (p.y - a.y) / dy * dx) inside = !inside;
    }
    return inside ? -nearest : nearest;
}

std::vector<Point> heart() {
    std::vector<Point> outline;
    for (int i = 0; i < 180; ++i) {
        const double t = i * std::numbers::pi / 90;
        outline.push_back(
            {16 * std::pow(std::sin(t), 3),
             -13 * std::cos(t) + 5 * std::cos(2 * t) + 2 * std::cos(3 * t) + std::cos(4 * t)});
    }
    return outline;
}

std::vector<Point> star() {
    std::vector<Point> outline;
    for (int i = 0; i < 10; ++i) {
        const double t = i * std::numbers::pi / 5, radius = i % 2 ? 0.45 : 1;
        outline.push_back({radius * std::sin(t), -radius * std::cos(t)});
    }
    return outline;
}

// Centres the outline and makes its longer side reach from -reach to reach.
void fit(std::vector<Point>& outline, double reach) {
    const auto [left, right] = std::ranges::minmax(outline, {}, &Point::x);
    const auto [top, bottom] = std::ranges::minmax(outline, {}, &Point::y);
    const double scale = 2 * reach / std::max(right.x - left.x, bottom.y - top.y);
    const Point center{(left.x + right.x) / 2, (top.y + bottom.y) / 2};
    for (Point& p : outline) p = {(p.x - center.x) * scale, (p.y - center.y) * scale};
}

// How far each pixel lies from the outline: half scale on it, more inside.
bool writeMask(const std::string& path, std::vector<Point> outline) {
    constexpr int kSide = 640;
    // What the outline leaves free of the picture is what the distances have to cover.
    constexpr double kReach = 2.0 / 3, kFarthest = 1 - kReach;
    fit(outline, kReach);

    std::vector<uint16_t> grey;
    grey.reserve(kSide * kSide);
    for (int y = 0; y < kSide; ++y) {
        for (int x = 0; x < kSide; ++x) {
            const Point p{(2 * x + 1.0) / kSide - 1, (2 * y + 1.0) / kSide - 1};
            const double value = 0.5 - signedDistance(outline, p) / (2 * kFarthest);
            grey.push_back(uint16_t(std::lround(std::clamp(value, 0.0, 1.0) * 65535)));
        }
    }
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png.height = kSide;
    png.format = PNG_FORMAT_LINEAR_Y;
    return png_image_write_to_file(&png, path.c_str(), 0, grey.data(), 0, nullptr);
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: %s FOLDER\n", arguments[0]);
        return 2;
    }
    const std::string folder = arguments[1];
    std::filesystem::create_directories(folder);
    const bool written = writeMask(folder + "/heart_sdf16.png", heart()) &&
                         writeMask(folder + "/star_sdf16.png", star()) && writeLookPictures(folder);
    return written ? 0 : 1;
}
