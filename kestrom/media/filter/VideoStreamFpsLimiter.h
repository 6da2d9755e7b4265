#pragma once

#include <cstdint>
#include <set>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// Lets no more frames pass than the preview shows. Times are in microseconds.
class VideoStreamFpsLimiter {
public:
    void setFps(int fps);  // at least 8; changes go on from the last frame's place
    // Tells of a frame to come, so that the better one of two can be chosen.
    void addPktPts(int64_t pts) { packetTimes_.insert(pts); }
    bool pass(const AVFrame* frame);
    void reset();  // after a seek

private:
    bool isDue(int64_t pts) const;
    int64_t slots(int64_t count) const;  // the length of so many frame slots

    int64_t firstPts_ = AV_NOPTS_VALUE;
    int64_t lastPts_ = AV_NOPTS_VALUE;
    int64_t nextSlot_ = 0;
    int fps_ = 0;
    std::set<int64_t> packetTimes_;
};

}  // namespace duzevuzuve
