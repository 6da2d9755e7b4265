#include "kestrom/jobs/JobReporter.h"

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

void JobReporter::reportProgress(EventType type, int64_t positionUs, int64_t durationUs) {
    if (reporter_ && !isOver()) reporter_->reportTwoArgEvent(type, positionUs, durationUs);
}

bool JobReporter::fail(const std::string& text) {
    av_log(nullptr, AV_LOG_ERROR, "job error: %s\n", text.c_str());
    end("error", text);
    return false;
}

void JobReporter::end(const std::string& key, const std::string& value) {
    if (ended_.exchange(true) || job_.isQuit()) return;
    if (reporter_) reporter_->reportEvent(key, value);
}

}  // namespace duzevuzuve
