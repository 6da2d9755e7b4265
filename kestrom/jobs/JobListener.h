#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "kestrom/core/UniqueIdHelper.h"

namespace duzevuzuve {

// Follows a job that another job runs. Called on the followed job's thread, read on any.
class JobListener : public KGL::UniqueIdHelper<JobListener> {
public:
    virtual ~JobListener() = default;

    virtual void onJobEvent(const std::string& key, const std::string& value);
    virtual void onJobProgress(int64_t positionUs, int64_t durationUs);

    void onJobCancel() { onJobEvent("notify", "cancel"); }
    void onJobEnd() { onJobEvent("notify", "end"); }
    void onJobError(const std::string& message) { onJobEvent("error", message); }

    std::atomic<int64_t> duration = 0;
    std::atomic<int64_t> position = 0;
    std::atomic<bool> failed = false;
    std::atomic<bool> cancelled = false;
    std::atomic<bool> ended = false;
};

}  // namespace duzevuzuve
