#include "kestrom/jobs/ProcessReportContext.h"

#include <algorithm>
#include <cstdlib>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

void ProcessReportContext::report(int64_t positionUs) {
    constexpr int64_t kWorthReporting = 250000;
    if (std::abs(positionUs - lastPosition_) < kWorthReporting) return;
    const int64_t now = av_gettime_relative();
    if (now - lastTime_ < pause_) return;
    lastPosition_ = positionUs;
    lastTime_ = now;
    // Formats that round up their last frame go a little beyond the end.
    reporter_.reportProgress(kPlayPosition, std::min(positionUs, total_), total_);
}

}  // namespace duzevuzuve
