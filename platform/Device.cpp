#include "platform/Device.h"

#include <cstdlib>

namespace platform {

Device& Device::current() {
    static auto* const device = [] {  // jobs may outlive all statics
        auto* const found = new Device;
        if (const char* home = std::getenv("HOME"))
            found->documents = std::string(home) + "/Documents";
        return found;
    }();
    return *device;
}

}  // namespace platform
