#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "kestrom/core/AVTimeRange.h"

// What this layer's classes make of the numbers that an app hands them, so that the engine behind
// can reckon without looking back.

// Microseconds within the reach of films.
inline int64_t usableTime(int64_t time) {
    return std::clamp(time, -duzevuzuve::kFarthestUs, duzevuzuve::kFarthestUs);
}

inline int64_t usableTimeMs(int64_t time) {
    return std::clamp(time, -duzevuzuve::kFarthestUs / 1000, duzevuzuve::kFarthestUs / 1000);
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

// How much louder a sound becomes; 1 for what is no number.
inline float usableVolume(float volume) {
    return areNumbers(volume) ? std::clamp(volume, 0.0F, 100.0F) : 1;
}

// A width or height in pixels; 0 for what is none.
inline uint32_t usableSide(double length) {
    return areNumbers(length) ? uint32_t(std::clamp(length, 0.0, 65535.0)) : 0;
}
