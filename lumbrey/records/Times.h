#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace lumbrey {

inline constexpr double kOpenEnd = double(INT64_MAX) / 1e6;  // of what lasts as long as the film

// The session counts in seconds, the engine in microseconds. A time that came from the engine goes
// back to it unchanged, which the hundredth sees to, and so does an end that is open.
inline int64_t microseconds(double seconds) {
    constexpr double kLongest = 1e9;
    if (seconds == kOpenEnd) return INT64_MAX;
    return std::isnan(seconds)
               ? 0
               : int64_t(std::floor(std::clamp(seconds, -kLongest, kLongest) * 1e6 + 0.01));
}

inline double seconds(int64_t microseconds) {
    return double(microseconds) / 1e6;
}

// Of what a material says in milliseconds. What no film lasts counts as missing.
inline int64_t fromMilliseconds(double milliseconds) {
    constexpr double kLongest = 1e9;
    return milliseconds > 0 && milliseconds <= kLongest ? int64_t(milliseconds * 1000) : 0;
}

inline int wholeMilliseconds(double milliseconds) {
    return int(fromMilliseconds(milliseconds) / 1000);
}

}  // namespace lumbrey
