#pragma once

#include <chrono>
#include <functional>

#include "platform/Export.h"

namespace platform {

// The tasks of the process's main thread. Any thread posts; the host runs them by calling `pump`
// from its main loop, and so does a test.
class PLATFORM_API MainQueue {
public:
    using Task = std::function<void()>;

    static void post(Task task);
    static void postAfter(std::chrono::microseconds delay, Task task);

    // Runs the tasks that are due, oldest first, waiting up to `patience` for the first one.
    // A task posted meanwhile waits for the next call. Main thread only.
    static void pump(std::chrono::milliseconds patience = {});

    static bool isMainThread();
};

}  // namespace platform
