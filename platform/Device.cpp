#include "platform/Device.h"

#include <cstdlib>

namespace platform {

Device& Device::current() {
    static Device device = [] {
        Device found;
        if (const char* home = std::getenv("HOME"))
            found.documents = std::string(home) + "/Documents";
        return found;
    }();
    return device;
}

}  // namespace platform
