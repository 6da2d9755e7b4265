/*
 * Turns hex text into colours and back, makes random colours and picks colours out of pictures.
 * Display P3 text goes through the same parser, then through linear light into the usual sRGB
 * range. Both pickers test the point before they read a pixel, because the reading itself checks
 * nothing. Apart from the random generator no state is kept, so calls need no order.
 */
#include "lumbrey/utils/Colors.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <random>

#include "kestrom/core/PlainText.h"
#include "platform/ImageDrawing.h"

namespace lumbrey {
namespace {

// The caller must have checked x and y. In a picture 10 wide, x 3 and y 2 start at byte (2 * 10 +
// 3) * 4 = 92.
Color pixel(const platform::Image& image, int x, int y) {
    const uint8_t* rgba = &image.rgba[(size_t(y) * image.width + x) * 4];
    return {rgba[0] / 255.0F, rgba[1] / 255.0F, rgba[2] / 255.0F, rgba[3] / 255.0F};
}

bool isInside(Point point, const platform::Image& image) {
    return point.x >= 0 && point.y >= 0 && point.x < image.width && point.y < image.height;
}

// The sRGB curve, from stored value to linear light: 0.5 gives about 0.214.
double toLight(double code) {
    return code <= 0.04045 ? code / 12.92 : std::pow((code + 0.055) / 1.055, 2.4);
}

float toCode(double light) {
    // Works on the size and puts the sign back at the end, since a negative number under a
    // fractional power would give NaN.
    const double size = std::abs(light);
    const double code = size <= 0.0031308 ? size * 12.92 : 1.055 * std::pow(size, 1 / 2.4) - 0.055;
    return float(std::copysign(code, light));
}

}  // namespace

Color colorWithHexString(const std::string& text, float alpha) {
    std::string digits;
    for (const char c : text)
        if (!plain::isSpace(c)) digits += plain::toUpper(c);
    if (digits.starts_with("0X")) digits.erase(0, 2);
    if (digits.starts_with("#")) digits.erase(0, 1);
    uint32_t argb = 0;
    const char* const end = digits.data() + digits.size();
    // True only if the number reaches the end of the text. Empty text passes too, and is turned
    // away by the test of the length.
    const bool isHex = std::from_chars(digits.data(), end, argb, 16).ptr == end;
    if (!isHex || (digits.size() != 6 && digits.size() != 8)) return {};
    const auto part = [&](int shift) { return float(argb >> shift & 0xFF) / 255; };
    const float ownAlpha = alpha > 0 ? alpha : 1;
    return {part(16), part(8), part(0), digits.size() == 8 ? part(24) : ownAlpha};
}

Color displayP3ColorWithHexString(const std::string& text) {
    const Color p3 = colorWithHexString(text);
    // Mixing is right only in linear light. Full P3 red gives about 1.093 for red and -0.227 for
    // green, and neither is clamped.
    const double r = toLight(p3.x), g = toLight(p3.y), b = toLight(p3.z);
    return {toCode(1.2249 * r - 0.2247 * g), toCode(-0.0420 * r + 1.0419 * g),
            toCode(-0.0197 * r - 0.0786 * g + 1.0979 * b), p3.w};
}

std::string hexString(const Color& color) {
    const auto byte = [](float part) {
        // Cuts off and doesn't round, so 0.5 becomes 127, "7f". Alpha is dropped.
        return plain::toHex(unsigned(std::clamp(part, 0.0F, 1.0F) * 255), 2);
    };
    return "#" + byte(color.x) + byte(color.y) + byte(color.z);
}

Color RandomColor() {
    static std::mt19937 random{std::random_device()()};
    const auto part = [] { return float(random() % 255) / 255; };
    const float red = part(), green = part();
    return {red, green, part(), 1};
}

std::optional<Color> getPixelColorAtLocation(Point point, const platform::Image& image) {
    // Rounded before the test, so in a picture 10 wide 9.6 is outside and -0.4 is inside.
    const Point nearest{std::round(point.x), std::round(point.y)};
    if (!isInside(nearest, image)) return {};
    return pixel(image, int(nearest.x), int(nearest.y));
}

std::optional<Color> colorAtPixel(Point point, const platform::Image& image, double side) {
    if (!isInside(point, image)) return {};
    platform::AffineTransform placement;
    // Shifts the stretched picture so that the wanted point falls on the only pixel drawn.
    placement.translate(-std::trunc(point.x), -std::trunc(point.y));
    placement.scale(std::trunc(side) / image.width, std::trunc(side) / image.height);
    return pixel(platform::drawImage(image, placement, 1, 1), 0, 0);
}

}  // namespace lumbrey
