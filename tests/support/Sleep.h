#pragma once

#include <chrono>
#include <thread>

// Returns the seconds that it took: on a busy machine more than asked for.
inline double sleepMs(int ms) {
    const auto start = std::chrono::steady_clock::now();
    std::this_thread::sleep_for(std::chrono::milliseconds(ms));
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
