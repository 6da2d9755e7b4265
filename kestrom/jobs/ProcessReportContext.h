#pragma once

#include <cstdint>

#include "kestrom/jobs/JobReporter.h"

namespace duzevuzuve {

// Tells a job's owner how far it has come, but not more often than anybody wants to know.
class ProcessReportContext {
public:
    static constexpr int64_t kPause = 100000;  // us

    ProcessReportContext(JobReporter& reporter, int64_t totalUs, int64_t pauseUs = kPause)
        : reporter_(reporter), total_(totalUs), pause_(pauseUs) {}

    void report(int64_t positionUs);
    // The whole way, and the job's last word.
    void complete() {
        reporter_.reportProgress(kPlayPosition, total_, total_);
        reporter_.complete();
    }

private:
    JobReporter& reporter_;
    const int64_t total_;
    const int64_t pause_;
    int64_t lastPosition_ = 0;
    int64_t lastTime_ = 0;  // us, of the monotonic clock
};

}  // namespace duzevuzuve
