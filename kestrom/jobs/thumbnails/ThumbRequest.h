#pragma once

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "kestrom/core/EventReporter.h"

namespace duzevuzuve {

// Events of two numbers, as EventType has them: the request and the time that it asked for, us.
constexpr int kThumbReady = 3;   // getThumb() has the thumbnail at once
constexpr int kThumbFailed = 4;  // there will be none

// Somebody waits for the thumbnail at a time.
struct ThumbRequest {
    int64_t id;
    int64_t time;
    std::shared_ptr<EventReporter> reporter;

    void report(int event) const { reporter->reportTwoArgEvent(event, id, time); }
    // A request that nobody waits for any more counts as everybody's.
    bool isFrom(const std::shared_ptr<EventReporter>& client) const {
        return reporter == client || reporter.use_count() == 1;
    }
};
using ThumbRequests = std::vector<ThumbRequest>;

// Waits for the answer to one request.
class InternalExtractReporter : public EventReporter {
public:
    void reportEvent(const std::string&, const std::string&) override {}
    void reportTwoArgEvent(int type, int64_t, int64_t) override;

    // Whether the thumbnail is ready in time.
    bool waitMs(int64_t ms);

private:
    std::mutex mutex_;
    std::condition_variable answered_;
    int answer_ = 0;  // one of the events above
};

}  // namespace duzevuzuve
