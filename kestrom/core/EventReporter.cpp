/*
 * Passes the engine's events on to a reporter. The helpers for positions and seeks end in
 * reportTwoArgEvent(), told apart by type; the free functions go through one global reporter,
 * which is read without a lock. An atomic count of render devices is kept beside it and sent along
 * with some events.
 */
#include "kestrom/core/EventReporter.h"

#include <atomic>
#include <utility>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {
namespace {

std::unique_ptr<EventReporter>& globalReporter() {
    static std::unique_ptr<EventReporter> reporter;
    return reporter;
}

std::atomic<int> renderRunners{0};

}  // namespace

void EventReporter::reportEvent(const AVDictionary* entries) {
    const AVDictionaryEntry* entry = nullptr;
    // Handing back the last entry continues the walk behind it; a null or empty dictionary reports
    // nothing.
    while ((entry = av_dict_get(entries, "", entry, AV_DICT_IGNORE_SUFFIX))) {
        reportEvent(entry->key, entry->value);
    }
}

void EventReporter::reportPlayPosition(int64_t positionUs, int64_t durationUs) {
    reportTwoArgEvent(kPlayPosition, positionUs, durationUs);
}

void EventReporter::reportExportPosition(int64_t positionUs, int64_t durationUs) {
    reportTwoArgEvent(kExportPosition, positionUs, durationUs);
}

void EventReporter::reportSeekComplete(int seekId, int64_t shownPtsUs) {
    reportTwoArgEvent(kSeekComplete, seekId, shownPtsUs);
}

void setGlobalEventReporter(std::unique_ptr<EventReporter> reporter) {
    // Destroys the reporter that it replaces.
    globalReporter() = std::move(reporter);
}

void reportGlobalEvent(const std::string& key, const std::string& value) {
    if (const auto& reporter = globalReporter()) reporter->reportEvent(key, value);
}

void reportGlobalEventForKGL(const char* key, const char* value, bool withRunnerCount) {
    reportGlobalEvent(key, value);
    if (withRunnerCount) reportGlobalEvent("kglogl", std::to_string(renderRunners));
}

int videoRenderRunnerAdded() {
    // Takes the count from the increment itself, as another thread may change it before a second
    // read.
    const int count = ++renderRunners;
    // A single device is silent: reports begin with the second.
    if (count >= 2) reportGlobalEvent("vrrunnera", std::to_string(count));
    return count;
}

int videoRenderRunnerRemoved() {
    const int count = --renderRunners;
    // Going from 2 to 1 is reported, the removal of the last one isn't.
    if (count >= 1) reportGlobalEvent("vrrunnerr", std::to_string(count));
    return count;
}

int videoRenderRunnderGet() {
    return renderRunners;
}

}  // namespace duzevuzuve
