/*
 * Turns a followed job's events and progress into atomics that other threads can poll; events with
 * other keys or values change nothing.
 */
#include "kestrom/jobs/JobListener.h"

namespace duzevuzuve {

void JobListener::onJobEvent(const std::string& key, const std::string& value) {
    if (key == "error")
        failed = true;
    else if (key == "notify" && value == "cancel")
        cancelled = true;
    else if (key == "notify" && value == "end")
        ended = true;
}

void JobListener::onJobProgress(int64_t positionUs, int64_t durationUs) {
    position = positionUs;
    duration = durationUs;
}

}  // namespace duzevuzuve
