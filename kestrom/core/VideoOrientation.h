#pragma once

#include <cstdint>

// Clockwise quarter turns that bring a stored picture upright.
enum VideoOrientation : int32_t {
    kOrientation0 = 0,
    kOrientation90 = 1,
    kOrientation180 = 2,
    kOrientation270 = 3,
};

constexpr bool isQuarterTurned(VideoOrientation orientation) {
    return orientation & 1;
}
