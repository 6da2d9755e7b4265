#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "kestrom/core/EventReporter.h"

namespace duzevuzuve {

// How one export ends: ("notify", "AVMuxerEnd") once its file is complete and in its place, or one
// ("error", ...). The export's threads share it: the first word counts, and no other is reported.
class ExportOutcome {
public:
    explicit ExportOutcome(std::shared_ptr<EventReporter> reporter)
        : reporter_(std::move(reporter)) {}

    void complete();
    void fail(const EngineError& error);
    void abort();  // without a word

    // Nobody needs to go on.
    bool isKnown() const { return known_; }

private:
    const std::shared_ptr<EventReporter> reporter_;
    std::mutex mutex_;  // held until the word is out: none follows an abort
    std::atomic<bool> known_ = false;
};

}  // namespace duzevuzuve
