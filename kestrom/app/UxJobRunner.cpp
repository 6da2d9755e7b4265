/*
 * Turns the engine's events into delegate calls on the main queue. The handlers all go through
 * post(), which notes the stop count when it queues a call, so that a stop made before the call's
 * turn cancels it.
 */
#include "kestrom/app/UxJobRunner.h"

template <class F>
void UxJobRunner::post(bool ended, F f) {
    platform::MainQueue::post([runner = shared_from_this(), ended, f, stops = stops_.load()] {
        if (runner->stops_ != stops) return;
        // Stopping comes after the check, so this end is still told. Calls queued earlier under
        // the same count, say 0, now find 1 and are dropped.
        if (ended) runner->stopJob();
        if (const auto delegate = runner->cbDelegate.lock()) f(*delegate, runner);
    });
}

void UxJobRunner::onUxEvent(const std::string& event, const std::string& value) {
    if (event == "error") {
        onUxError(value, value);
    } else if (event == "notify" && value.find("complete") != std::string::npos) {
        post(true, [](auto& delegate, auto& runner) { delegate.onJobEnd(runner); });
    } else if (event == "notify") {
        post(false,
             [=](auto& delegate, auto& runner) { delegate.onJobEvent(runner, false, value); });
    }
}

void UxJobRunner::onUxError(const std::string& error, const std::string& text) {
    post(endsWithErrors(),
         [=](auto& delegate, auto& runner) { delegate.onJobError(runner, error, text); });
}

void UxJobRunner::onUxTwoArgEvent(int type, int64_t position, int64_t duration) {
    if (type != 0 && type != 1) return;  // of playing and of writing
    post(false,
         [=](auto& delegate, auto& runner) { delegate.onJobProgress(runner, position, duration); });
}
