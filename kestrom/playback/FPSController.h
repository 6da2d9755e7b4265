#pragma once

#include <cstdint>

namespace duzevuzuve {

// Paces a render loop from the start of each cycle. Times are microseconds.
class FPSController {
public:
    void setOutputFPS(int fps);
    int outputFPS() const { return outputFps_; }

    void updateRenderTime();              // a cycle begins now
    int64_t checkNextRenderTime() const;  // until the next one is due; negative when late

private:
    int outputFps_ = 60;
    int64_t lastRenderTime_ = 0;
};

}  // namespace duzevuzuve
