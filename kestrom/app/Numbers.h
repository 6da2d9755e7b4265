#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// What this layer's classes make of the numbers that an app hands them, so that the engine behind
// can reckon without looking back.

// Times end 35 years from 0, where sums of them still fit.
inline int64_t usableTime(int64_t time) {
    constexpr int64_t kFarthest = int64_t(1) << 50;
    return std::clamp(time, -kFarthest, kFarthest);
}

// The same for an end, which may be open: the largest int64 says so.
inline int64_t usableEnd(int64_t time) {
    return time == INT64_MAX ? time : usableTime(time);
}

// False for what is no number, or too large for the engine: the call then changes nothing.
template <class... Value>
bool areNumbers(Value... values) {
    return (std::isfinite(float(values)) && ...);
}
