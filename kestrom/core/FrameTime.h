#pragma once

#include <cstdint>

namespace duzevuzuve {

// Times of an export's frames are cut off to whole microseconds, once more where they were
// stretched: of 30 frames a second, the second one comes at 33333.
inline constexpr int64_t kCutOffUs = 2;

// Where an animation with so many frames a second is at a time in us, counted in frames.
inline double frameAt(int64_t time, double frameRate) {
    return (double(time) + kCutOffUs) * frameRate / 1e6;
}
// The last time at which it still shows what ends then.
inline int64_t lastTimeBefore(int64_t end) {
    return end - 1 - kCutOffUs;
}

}  // namespace duzevuzuve
