/*
 * Lets the first of a job's threads that fails or completes say the last word. fail and complete
 * both go through takeLastWord, which claims ended_, while progress and passing failures just look
 * whether the job is over. restart clears ended_ for another run.
 */
#include "kestrom/jobs/JobReporter.h"

#include "kestrom/core/EngineError.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

void JobReporter::reportProgress(EventType type, int64_t positionUs, int64_t durationUs) {
    if (reporter_ && !isOver()) reporter_->reportTwoArgEvent(type, positionUs, durationUs);
}

bool JobReporter::fail(const std::string& error, const std::string& text) {
    if (takeLastWord()) report(EngineError(error, text.empty() ? error : text));
    return false;
}

bool JobReporter::failInput(const std::string& error, const std::string& path,
                            const std::string& reason) {
    return fail(error, path + ": " + describeUnreadableFile(path, reason));
}

bool JobReporter::failFormat(const std::string& outFile) {
    return fail("output format is not supported", outFile + ": this kind of file can't be written");
}

void JobReporter::reportFailure(const std::string& error) {
    if (!isOver()) report(EngineError(error));
}

void JobReporter::report(const EngineError& error) {
    av_log(nullptr, AV_LOG_ERROR, "job error: %s\n", error.text.c_str());
    if (reporter_) reporter_->reportError(error);
}

void JobReporter::complete() {
    if (takeLastWord() && reporter_) reporter_->reportEvent("notify", "complete");
}

bool JobReporter::takeLastWord() {
    // The exchange hands false to a single caller, so two threads that fail at once report one
    // error.
    return !ended_.exchange(true) && !job_.isQuit();
}

}  // namespace duzevuzuve
