#pragma once

#include <cmath>
#include <cstdint>
#include <limits>

// Truncates toward zero; what int64 can't hold becomes its nearest limit, not-a-number becomes 0.
// Open-ended ranges end at the largest int64 and must survive a scaling by speed.
inline int64_t saturatedInt64(double value) {
    constexpr double kLimit = 9223372036854775808.0;  // 2^63
    if (std::isnan(value)) return 0;
    if (value >= kLimit) return std::numeric_limits<int64_t>::max();
    if (value <= -kLimit) return std::numeric_limits<int64_t>::min();
    return static_cast<int64_t>(value);
}
