#pragma once

#include <cstdint>
#include <optional>

namespace platform {

// How the device's memory is used now, in bytes.
struct MemoryStatus {
    int64_t free = 0;
    int64_t active = 0;
    int64_t inactive = 0;  // in use, but not lately
};

// Empty when the system doesn't tell.
std::optional<MemoryStatus> readMemoryStatus();

}  // namespace platform
