#pragma once

#include <cstdint>
#include <set>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// A picture may be shown this much before its time: a third of a frame at 60 fps.
constexpr int64_t kShownEarlyUs = 5555;

// Spares a preview the frames that it wouldn't show: of a film's frames only those pass that are
// the newest when one is drawn. Times are in microseconds.
class VideoStreamFpsLimiter {
public:
    void setFps(int fps);  // at least 8; 0 lets every frame pass
    // Tells of a frame to come. The last one that was told of always passes.
    void addPktPts(int64_t pts) { packetTimes_.insert(pts); }
    bool pass(const AVFrame* frame);
    // After a seek: the first drawing is at its target. The next frame passes in any case.
    void reset(int64_t target);

private:
    int64_t countDrawn(int64_t time) const;

    int fps_ = 0;
    int64_t firstDrawn_ = AV_NOPTS_VALUE;
    bool isFirst_ = true;
    std::set<int64_t> packetTimes_;
};

}  // namespace duzevuzuve
