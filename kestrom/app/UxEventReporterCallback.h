#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/core/Export.h"
#include "platform/MainQueue.h"

// What receives the events of the engine, on whichever thread has something to say.
class KESTROM_API UxEventReporterCallback {
public:
    virtual ~UxEventReporterCallback() = default;
    virtual void onUxEvent(const std::string& event, const std::string& value) = 0;
    virtual void onUxTwoArgEvent(int type, int64_t first, int64_t second) = 0;
    // An error as the engine names it, and in words for people.
    virtual void onUxError(const std::string& error, const std::string& text) {
        onUxEvent("error", error);
    }
};

// Holds such an object so that it ends on the main thread: an engine thread that reports an event
// may be the last to let go, and can't wait for its own end.
template <class Receiver>
std::shared_ptr<Receiver> endOnMainThread(Receiver* receiver) {
    return std::shared_ptr<Receiver>(receiver, [](Receiver* last) {
        if (platform::MainQueue::isMainThread()) {
            delete last;
        } else {
            platform::MainQueue::post([last] { delete last; });
        }
    });
}
