/*
 * Scales picture sizes to pixel budgets, side limits and frames. The adjusting and limiting
 * functions scale by way of alignSide, which rounds up to multiples of 4. shrinkInto rounds to
 * even sides instead, and zoomResolution can then move the result to common video sides.
 */
#include "kestrom/core/SizeUtils.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <limits>

namespace duzevuzuve {
namespace {

int64_t pixels(Extent2D size) {
    // Multiplied unsigned and then capped, because two very large sides have more pixels than
    // int64 holds, and the count would turn negative.
    constexpr uint64_t kMost = std::numeric_limits<int64_t>::max();
    return std::min(uint64_t{size.width} * size.height, kMost);
}

uint32_t alignSide(uint64_t side) {
    // Rounds up, and to no less than 4: 1078 becomes 1080, and 0 becomes 4.
    return static_cast<uint32_t>(std::max<uint64_t>((side + 3) / 4 * 4, 4));
}

Extent2D scaleAndAlign(Extent2D size, uint64_t numerator, uint64_t denominator) {
    return {alignSide(size.width * numerator / denominator),
            alignSide(size.height * numerator / denominator)};
}

}  // namespace

Extent2D adjustPixels(Extent2D size, int64_t maxPixels) {
    constexpr int64_t kFewest = 16;
    // The root, because the scale applies to both sides: 1920x1080 with a budget of 518400, a
    // quarter of its pixels, is scaled by 0.5 to 960x540. kFewest keeps the divisor above 0. As
    // sides are rounded up, the result can lie a little above the budget.
    const double scale = std::sqrt(static_cast<double>(std::max(maxPixels, kFewest)) /
                                   static_cast<double>(std::max(pixels(size), kFewest)));
    return {alignSide(static_cast<uint64_t>(size.width * scale)),
            alignSide(static_cast<uint64_t>(size.height * scale))};
}

Extent2D adjustPixels(Extent2D size, Extent2D budget) {
    return adjustPixels(size, pixels(budget));
}

Extent2D limitPixels(Extent2D size, int64_t maxPixels) {
    return pixels(size) > maxPixels ? adjustPixels(size, maxPixels) : size;
}

Extent2D limitPixels(Extent2D size, Extent2D budget) {
    return limitPixels(size, pixels(budget));
}

Extent2D limitMaxSize(Extent2D size, int limit) {
    const int64_t side = std::max(size.width, size.height);
    // With a limit of 1280, 1920x1080 becomes 1280x720. Within the limit the factor is 1, and only
    // the alignment is applied.
    return side > limit ? scaleAndAlign(size, std::max(limit, 0), side) : scaleAndAlign(size, 1, 1);
}

Extent2D limitMinSize(Extent2D size, int limit) {
    const int64_t side = std::min(size.width, size.height);
    // With a limit of 720, 640x360 becomes 1280x720. A shorter side of 0 is divided by 1 instead.
    return side < limit ? scaleAndAlign(size, limit, std::max<int64_t>(side, 1))
                        : scaleAndAlign(size, 1, 1);
}

float getSizeRatio(Extent2D size, int degrees) {
    if (size.width == 0 || size.height == 0) return 1.0F;
    const float ratio = static_cast<float>(size.width) / static_cast<float>(size.height);
    // An odd number of quarter turns swaps the sides: 1920x1080 gives 1.78 at 0 or 180 degrees and
    // 0.56 at 90 or 270.
    return degrees % 180 == 0 ? ratio : 1.0F / ratio;
}

float getSizeRatio(Extent2D size, VideoOrientation orientation) {
    return getSizeRatio(size, orientation * 90);
}

int standardizingSize(int side) {
    static constexpr int kSides[] = {360,  480,  640,  720,  848,  1080,
                                     1280, 1440, 1920, 2160, 2560, 3840};
    // The listed sides are at least 80 apart, so a value can't be near two of them: 1088 becomes
    // 1080, while 1100 stays.
    const auto* found = std::find_if(std::begin(kSides), std::end(kSides),
                                     [side](int s) { return std::abs(side - s) <= 15; });
    return found == std::end(kSides) ? side : *found;
}

Extent2D shrinkInto(Extent2D size, Extent2D frame) {
    // Short side is compared with short side and long with long, so the frame's own orientation
    // doesn't matter: 1080x1920 into 1280x720 is divided by 1.5 and becomes 720x1280.
    const auto [minSide, maxSide] = std::minmax(size.width, size.height);
    const auto [minFrame, maxFrame] = std::minmax(frame.width, frame.height);
    if (minFrame == 0 || (minSide <= minFrame && maxSide <= maxFrame)) return size;
    const double scale =
        std::max(static_cast<double>(minSide) / minFrame, static_cast<double>(maxSide) / maxFrame);
    const auto evenSide = [scale](uint32_t side) {
        // The fraction is cut off, then an odd side goes up by one: 853.3 becomes 854.
        return (static_cast<uint32_t>(side / scale) + 1) / 2 * 2;
    };
    return {evenSide(size.width), evenSide(size.height)};
}

Extent2D zoomResolution(Extent2D size, Extent2D largest, bool standardize) {
    if (pixels(size) > pixels(largest)) size = shrinkInto(size, largest);
    if (standardize) {
        // Each side is matched by itself, also when the picture wasn't shrunk, so the ratio can
        // change slightly.
        size = {static_cast<uint32_t>(standardizingSize(static_cast<int>(size.width))),
                static_cast<uint32_t>(standardizingSize(static_cast<int>(size.height)))};
    }
    return size;
}

}  // namespace duzevuzuve
