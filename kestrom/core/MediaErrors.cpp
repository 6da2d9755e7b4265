#include "kestrom/core/MediaErrors.h"

#include "kestrom/core/EventReporter.h"
#include "kestrom/core/ExportOutcome.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

void MediaErrors::setReporter(std::shared_ptr<EventReporter> reporter) {
    std::lock_guard lock(mutex_);
    reporter_ = std::move(reporter);
}

void MediaErrors::setExport(std::shared_ptr<ExportOutcome> outcome) {
    std::lock_guard lock(mutex_);
    export_ = std::move(outcome);
}

void MediaErrors::report(const std::string& path, const std::string& reason) {
    const EngineError error(path + ": " + reason);
    std::unique_lock lock(mutex_);
    const auto running = export_;
    const auto reporter = running || !told_.insert(path).second ? nullptr : reporter_;
    lock.unlock();
    if (running) running->fail(error);
    if (!reporter) return;
    av_log(nullptr, AV_LOG_WARNING, "%s\n", error.text.c_str());
    reporter->reportError(error);
}

void MediaErrors::forget(const std::string& path) {
    std::lock_guard lock(mutex_);
    told_.erase(path);
}

}  // namespace duzevuzuve
