/*
 * Settles an export once: exchange() lets just the first word through. The reporter runs with the
 * mutex held, so it must not call back in here.
 */
#include "kestrom/core/ExportOutcome.h"

namespace duzevuzuve {

void ExportOutcome::complete() {
    std::lock_guard lock(mutex_);
    if (!known_.exchange(true)) reporter_->reportEvent("notify", "AVMuxerEnd");
}

void ExportOutcome::fail(const EngineError& error) {
    std::lock_guard lock(mutex_);
    if (!known_.exchange(true)) reporter_->reportError(error);
}

void ExportOutcome::abort() {
    std::lock_guard lock(mutex_);
    known_ = true;
}

}  // namespace duzevuzuve
