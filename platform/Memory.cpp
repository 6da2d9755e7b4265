/*
 * Reads the system's memory figures and tunes glibc's allocator. The settings of shareMemoryPools
 * hold for the whole process.
 */
#include "platform/Memory.h"

#include <malloc.h>

#include <atomic>
#include <chrono>
#include <fstream>
#include <string>

namespace platform {

std::optional<MemoryStatus> readMemoryStatus() {
    std::ifstream info("/proc/meminfo");
    info.imbue(std::locale::classic());
    MemoryStatus status;
    int found = 0;
    std::string name;
    std::string unit;
    // The number ends before the unit, so getline drops the rest of each line and the next name
    // starts cleanly.
    for (int64_t kilobytes = 0; info >> name >> kilobytes; std::getline(info, unit)) {
        int64_t* field = name == "MemFree:"    ? &status.free
                         : name == "Active:"   ? &status.active
                         : name == "Inactive:" ? &status.inactive
                                               : nullptr;
        if (!field) continue;
        *field = kilobytes * 1024;
        ++found;
    }
    // A figure that is absent would otherwise pass for 0 bytes.
    if (found != 3) return std::nullopt;
    return status;
}

void shareMemoryPools() {
    constexpr int kPools = 4;
    mallopt(M_ARENA_MAX, kPools);
    // Pictures go back to the system at once, down to the colours of 720p. They would leave holes
    // in the pools.
    constexpr int kPictureBytes = 200 * 1024;
    // A colour plane of 720p has 640 × 360 = 230,400 bytes, above these 204,800. Setting the
    // threshold also stops glibc from raising it by itself.
    mallopt(M_MMAP_THRESHOLD, kPictureBytes);
}

void returnFreeMemory() {
    using Clock = std::chrono::steady_clock;
    static std::atomic<Clock::time_point> last{Clock::time_point()};
    Clock::time_point before = last;
    const Clock::time_point now = Clock::now();
    constexpr std::chrono::milliseconds kPause(100);
    // Of several threads that read the same last time, only the one whose exchange succeeds trims.
    if (now - before > kPause && last.compare_exchange_strong(before, now)) malloc_trim(0);
}

}  // namespace platform
