#pragma once

#include <cstdint>
#include <map>
#include <mutex>

// Where a moment of the system's clock lies in the film, as the sound tells: it has its own idea of
// how fast time passes. Times are microseconds. Any thread.
class TimeStampNormalizer {
public:
    void pushSysNormTime(int64_t sys, int64_t norm);  // the latest 100 are kept
    // False while the sound hasn't come that far.
    bool getNormTime(int64_t sys, int64_t& norm);
    int64_t getMaxNormTime();

private:
    std::mutex mutex_;
    std::map<int64_t, int64_t> normBySys_;
};
