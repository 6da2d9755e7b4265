#pragma once

#include <functional>

#include "platform/Export.h"

namespace platform {

// The device's sound, which the app shares with others. The host tells when a call or an alarm
// takes it away; whoever records hears of that on the host's thread.
class PLATFORM_API AudioSession {
public:
    static void beginInterruption();
    static void endInterruption(bool shouldResume);

    struct Interruption {
        bool began = false;
        bool shouldResume = false;  // once it has ended
    };
    using Observer = std::function<void(const Interruption&)>;
    // Returns the number to remove it by, never 0. An observer may still be called just after.
    static int addObserver(Observer observer);
    static void removeObserver(int number);
};

}  // namespace platform
