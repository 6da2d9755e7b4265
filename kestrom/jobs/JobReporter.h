#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/CustomThread.h"
#include "kestrom/core/EventReporter.h"

namespace duzevuzuve {

// What a job tells its owner: progress, and then one last word, ("notify", "complete") or
// ("error", text). The first error counts. A stopped job says nothing more. Any thread of the job.
class JobReporter {
public:
    JobReporter(std::shared_ptr<EventReporter> reporter, const CustomThread& job)
        : reporter_(std::move(reporter)), job_(job) {}

    void restart() { ended_ = false; }

    void reportProgress(EventType type, int64_t positionUs, int64_t durationUs);
    // The error as callers know it and, where that says too little, in words for people. Returns
    // false, for a caller that ends with it.
    bool fail(const std::string& error, const std::string& text = {});
    // The same because of a file that is read. The reason is for one that can be opened.
    bool failInput(const std::string& error, const std::string& path, const std::string& reason);
    // The output's name asks for a kind of file that the job doesn't write.
    bool failFormat(const std::string& outFile);
    // An error that the job goes on after.
    void reportFailure(const std::string& error);
    void complete();

    // Nothing that the job still does will be heard of.
    bool isOver() const { return ended_ || job_.isQuit(); }

private:
    bool takeLastWord();
    void report(const EngineError& error);

    const std::shared_ptr<EventReporter> reporter_;  // may be null
    const CustomThread& job_;
    std::atomic<bool> ended_ = false;
};

}  // namespace duzevuzuve
