#include "platform/Memory.h"

#include <fstream>
#include <string>

namespace platform {

std::optional<MemoryStatus> readMemoryStatus() {
    std::ifstream info("/proc/meminfo");
    MemoryStatus status;
    int found = 0;
    std::string name;
    std::string unit;
    for (int64_t kilobytes = 0; info >> name >> kilobytes; std::getline(info, unit)) {
        int64_t* field = name == "MemFree:"    ? &status.free
                         : name == "Active:"   ? &status.active
                         : name == "Inactive:" ? &status.inactive
                                               : nullptr;
        if (!field) continue;
        *field = kilobytes * 1024;
        ++found;
    }
    if (found != 3) return std::nullopt;
    return status;
}

}  // namespace platform
