/*
 * Passes the engine's events and errors on to one receiver in the app. The receiver is held
 * weakly, so this object doesn't keep it alive; reports that come after its end are dropped.
 */
#pragma once

#include <memory>

#include "kestrom/app/UxEventReporterCallback.h"
#include "kestrom/core/EventReporter.h"

// Forwards the engine's events to an app-facing object for as long as it lives.
class IOSEventReporter : public duzevuzuve::EventReporter {
public:
    explicit IOSEventReporter(std::weak_ptr<UxEventReporterCallback> receiver)
        : receiver_(std::move(receiver)) {}

    using EventReporter::reportEvent;
    void reportEvent(const std::string& event, const std::string& value) override {
        // The locked pointer keeps the receiver alive until its method returns, even if the app
        // lets go of it meanwhile.
        if (const auto receiver = receiver_.lock()) receiver->onUxEvent(event, value);
    }
    void reportError(const duzevuzuve::EngineError& error) override {
        if (const auto receiver = receiver_.lock()) receiver->onUxError(error.code, error.text);
    }
    void reportTwoArgEvent(int type, int64_t first, int64_t second) override {
        if (const auto receiver = receiver_.lock()) receiver->onUxTwoArgEvent(type, first, second);
    }

private:
    const std::weak_ptr<UxEventReporterCallback> receiver_;
};
