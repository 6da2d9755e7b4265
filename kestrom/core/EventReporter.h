#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/EngineError.h"
#include "kestrom/core/Export.h"

struct AVDictionary;

namespace duzevuzuve {

// What a pair of numbers is about.
enum EventType : int { kPlayPosition = 0, kExportPosition = 1, kSeekComplete = 2 };

// Where the engine tells its caller what happens; called on whichever thread has something to say.
class KESTROM_API EventReporter {
public:
    virtual ~EventReporter() = default;
    virtual void reportEvent(const std::string& key, const std::string& value) = 0;
    virtual void reportTwoArgEvent(int type, int64_t first, int64_t second) = 0;
    // ("error", code) for receivers that have no use for the text.
    virtual void reportError(const EngineError& error) { reportEvent("error", error.code); }

    void reportEvent(const AVDictionary* entries);  // each of them, in their order
    void reportPlayPosition(int64_t positionUs, int64_t durationUs);
    void reportExportPosition(int64_t positionUs, int64_t durationUs);
    void reportSeekComplete(int seekId, int64_t shownPtsUs);
};

// The process-wide reporter of decoder and graphics events. Install it before any engine thread
// runs; without one these events are dropped.
KESTROM_API void setGlobalEventReporter(std::unique_ptr<EventReporter> reporter);
void reportGlobalEvent(const std::string& key, const std::string& value);
void reportGlobalEventForKGL(const char* key, const char* value, bool withRunnerCount);

// Live video render devices of the process; each returns the new count.
int videoRenderRunnerAdded();
int videoRenderRunnerRemoved();
int videoRenderRunnderGet();

}  // namespace duzevuzuve
