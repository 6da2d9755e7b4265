/*
 * Computes frame sizes and bit rates from tables and formulas. Hardware rates are looked up by
 * resolution, bit-rate mode and frame rate; software rates follow from the pixel count and a
 * frame-rate factor. getExportSize() stretches the short side by the aspect ratio, fits the result
 * to the longest side allowed and then rounds it. It doesn't look at memory:
 * checkExportSizeBySystemMemory() is a step of its own.
 */
#include "kestrom/core/ExportDefaults.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "kestrom/core/EngineSettings.h"
#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {
namespace {

struct ResolutionDefaults {
    int shortSide;
    int longestVideo;
    int longestGif;
    int hwRateRow;
    double hwRateFactor;
};

// Indexed by ResolutionMode, so the rows must keep the order of its values.
constexpr ResolutionDefaults kResolutions[] = {
    {360, 3840, 360, 0, 0.9},  {480, 3840, 480, 0, 1.0},   {720, 3840, 640, 1, 1.0},
    {1080, 3840, 640, 2, 1.0}, {1440, 3840, 640, 2, 1.16}, {2160, 3840, 640, 3, 1.0},
};

const ResolutionDefaults& defaultsOf(ResolutionMode mode) {
    return kResolutions[mode < kResolution360 || mode > kResolution2160 ? kResolution720 : mode];
}

// kbit/s by bit-rate mode, and within each by frame rate: below 26, 36, 56, and from 56 on.
constexpr int kHwBitrates[][3][4] = {
    {{1200, 1600, 2800, 3200}, {1600, 3200, 4800, 5600}, {3200, 4800, 6400, 7200}},
    {{4000, 4800, 6400, 8000}, {7200, 8000, 9600, 11200}, {9600, 9600, 12000, 12800}},
    {{6400, 8000, 9600, 11200}, {8000, 9600, 12800, 14400}, {9600, 12000, 16000, 17600}},
    {{14400, 20000, 36000, 40000}, {17600, 24000, 38400, 44000}, {22400, 28000, 44000, 48000}},
};

struct RatePoint {
    int64_t pixels;
    int64_t kbps;
};
// Must fall from large to small: the search in swKbps() takes the first point that isn't above the
// picture.
constexpr RatePoint kSwBitrates[] = {
    {8294400, 21600}, {2073600, 13600}, {921600, 6400}, {407040, 3600}, {230400, 2400}};

int64_t swKbps(int64_t pixels) {
    const auto* point = std::find_if(std::begin(kSwBitrates), std::end(kSwBitrates),
                                     [pixels](const RatePoint& p) { return pixels >= p.pixels; });
    if (point == std::begin(kSwBitrates)) return point->kbps;
    if (point == std::end(kSwBitrates)) return (point - 1)->kbps;
    const RatePoint& larger = *(point - 1);
    // Interpolates between the neighbouring points: 2560x1440 is 3686400 pixels, 1612800 above the
    // point of 13600 kbit/s, which adds 1612800 * 8000 / 6220800 = 2074 and gives 15674.
    return point->kbps +
           (pixels - point->pixels) * (larger.kbps - point->kbps) / (larger.pixels - point->pixels);
}

double fpsFactor(int fps) {
    // Up to 24 fps gives 0.91, 30 gives 1 and 60 gives 1.45, so twice the frames cost less than
    // twice the bits.
    return std::max(std::max(fps / 30.0, 0.8) * 0.45 + 0.55, 0.8);
}

}  // namespace

KGL::Extent2D getExportSize(float aspect, ResolutionMode mode, bool gif) {
    const ResolutionDefaults& defaults = defaultsOf(mode);
    // Written as a negation so that NaN is caught too; such ratios give a square.
    if (!(aspect > 0) || !std::isfinite(aspect)) aspect = 1;
    double width = defaults.shortSide;
    double height = defaults.shortSide;
    if (aspect >= 1) {
        width = std::trunc(aspect * width);
    } else {
        height = std::trunc(height / aspect);
    }
    const double limit = gif ? defaults.longestGif : defaults.longestVideo;
    // Shrinks both sides by the same factor: a 720p GIF at 16:9 goes from 1280x720 to 640x360.
    if (const double longest = std::max(width, height); longest > limit) {
        width = width * limit / longest;
        height = height * limit / longest;
    }
    const auto finish = [](double side) {
        // Rounds up to a multiple of 8; with the minimum of 1 no side comes out as 0.
        return static_cast<uint32_t>(std::max(standardizingSize(static_cast<int>(side)), 1) + 7) /
               8 * 8;
    };
    return {finish(width), finish(height)};
}

KGL::Extent2D checkExportSizeBySystemMemory(KGL::Extent2D size) {
    const int memory = getTotalMemoryMB();
    const KGL::Extent2D largest = memory < 1000   ? KGL::Extent2D{1280, 720}
                                  : memory < 3500 ? KGL::Extent2D{1920, 1080}
                                                  : KGL::Extent2D{3840, 2160};
    return zoomResolution(size, largest, true);
}

int64_t getHwDefaultExportBitrate(ResolutionMode mode, BitRateMode brMode, int fps) {
    const ResolutionDefaults& defaults = defaultsOf(mode);
    const int column = fps < 26 ? 0 : fps < 36 ? 1 : fps < 56 ? 2 : 3;
    // 1440p shares the row of 1080p: the middle mode at 30 fps is 9600 kbit/s times 1.16, about
    // 11.1 Mbit/s.
    const int kbps = kHwBitrates[defaults.hwRateRow][std::clamp<int>(brMode, 0, 2)][column];
    return static_cast<int64_t>(kbps * 1000 * defaults.hwRateFactor);
}

int64_t getSwDefaultExportBitrate(KGL::Extent2D size, int fps) {
    const int64_t pixels = int64_t{size.width} * size.height;
    return static_cast<int64_t>(fpsFactor(fps) * static_cast<double>(swKbps(pixels) * 1000));
}

int64_t getCompressSwBitrate(KGL::Extent2D size, int fps) {
    const double pixels = static_cast<double>(size.width) * size.height;
    // 1920x1080 at 30 fps has 2.25 times the pixels of 720p and comes to 4 Mbit/s; the floor of
    // 0.3 takes over below 115200 pixels.
    return static_cast<int64_t>(std::max(pixels / 921600 * 0.8 + 0.2, 0.3) * fpsFactor(fps) *
                                2000000);
}

}  // namespace duzevuzuve
