#pragma once

#include <memory>
#include <mutex>
#include <set>
#include <string>

namespace duzevuzuve {

class EventReporter;
class ExportOutcome;

// Takes word of media that can't be played as their clips want them, on any thread. An export ends
// with the first such error. A preview goes on, and its listener hears of each file once.
class MediaErrors {
public:
    void setReporter(std::shared_ptr<EventReporter> reporter);
    // The running export; null for none.
    void setExport(std::shared_ptr<ExportOutcome> outcome);

    // The reason completes a sentence that begins with the path: "there is no such file".
    void report(const std::string& path, const std::string& reason);
    // A clip opens the file anew: its errors are news again.
    void forget(const std::string& path);

private:
    std::mutex mutex_;
    std::shared_ptr<EventReporter> reporter_;
    std::shared_ptr<ExportOutcome> export_;
    std::set<std::string> told_;  // the paths that a preview's listener has heard of
};

}  // namespace duzevuzuve
