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

// Lets threads share the allocator's pools. Each of the threads that decode a long film would get
// its own otherwise, and what one of them frees is of no use to the next.
void shareMemoryPools();
// Gives freed memory back to the system, also from between what is still in use. Other threads may
// wait for memory meanwhile, some milliseconds: it happens ten times a second at most.
void returnFreeMemory();

}  // namespace platform
