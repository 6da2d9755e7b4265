#pragma once

#include <cstdint>

namespace duzevuzuve {

// Measures the rate that a playing preview reaches, about once a second.
class RateCalculator {
public:
    // Once for every rendered frame; nowUs is the monotonic clock.
    void notifyRender(bool playing, int64_t nowUs);

    int realFps() const { return realFps_; }
    int validFps() const { return validFps_; }  // a little more than the real rate, 8 to 60

private:
    bool active_ = false;  // a measurement runs
    int64_t windowStart_ = 0;
    int frameCount_ = 0;  // since then
    int validFps_ = 30;
    int realFps_ = 0;
};

}  // namespace duzevuzuve
