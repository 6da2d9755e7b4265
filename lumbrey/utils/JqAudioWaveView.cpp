/*
 * Draws a row of bars with random heights, like a sound wave that swells towards the middle.
 * reset() gets the bars in the view's units, scales them to pixels, paints them into the layer's
 * next picture and presents it. Each call gives new heights, and the count and colours are read at
 * that moment, so they have to be set before.
 */
#include "lumbrey/utils/JqAudioWaveView.h"

#include <algorithm>
#include <cmath>
#include <random>

using lumbrey::Color;
using lumbrey::Rect;

std::vector<Rect> JqAudioWaveView::makeBars(int count) {
    constexpr double kWidth = 2, kMiddle = 98;
    static std::minstd_rand random(std::random_device{}());
    // Both ends are excluded: of 50 bars, 21 to 29 are the tall ones, while 20 and 30 fall among
    // the lowest.
    const auto isBetween = [&](int bar, int from, int to) {  // fifths of the row
        return from * count / 5 < bar && bar < to * count / 5;
    };
    std::vector<Rect> bars;
    for (int i = 0; i < count; ++i) {
        const int low = isBetween(i, 2, 3) ? 72 : isBetween(i, 1, 2) || isBetween(i, 3, 4) ? 24 : 0;
        const int high = low == 72 ? 120 : low + (low == 24 ? 48 : 24);
        const double height = std::uniform_int_distribution(low, high)(random);
        // Bars and gaps are both 2 wide, so the first bar lies at -2, left of the view. Heights
        // above 98 also stick out, and fill() cuts off both.
        bars.push_back({kWidth * (2 * i - 1), kMiddle - height, kWidth, 2 * height});
    }
    return bars;
}

void JqAudioWaveView::reset() {
    const int width = layer()->pixelWidth(), height = layer()->pixelHeight();
    if (width < 1 || height < 1) return;
    const auto picture = layer()->nextPicture(width, height);
    std::ranges::fill(picture->rgba, 0);
    const auto fill = [&](int left, int top, int right, int bottom, const Color& color) {
        // The picture holds colours multiplied by their alpha.
        const float parts[] = {color.x * color.w, color.y * color.w, color.z * color.w, color.w};
        for (int y = std::max(top, 0); y < std::min(bottom, height); ++y)
            for (int x = std::max(left, 0); x < std::min(right, width); ++x)
                for (int i = 0; i < 4; ++i)
                    picture->rgba[(size_t(height - 1 - y) * width + x) * 4 + i] =
                        uint8_t(std::lround(std::clamp(parts[i], 0.0F, 1.0F) * 255));
    };
    for (const Rect& bar : makeBars(int(lineCont))) {
        const double scale = layer()->scale();
        const int left = int(bar.x * scale), right = int((bar.x + bar.width) * scale);
        const int top = int(bar.y * scale), bottom = int((bar.y + bar.height) * scale);
        // The border is the same bar one pixel larger, whatever the scale. It must come first,
        // since fill() overwrites and doesn't blend.
        fill(left - 1, top - 1, right + 1, bottom + 1, lineStroke);
        fill(left, top, right, bottom, lineColor);
    }
    layer()->present(picture);
}
