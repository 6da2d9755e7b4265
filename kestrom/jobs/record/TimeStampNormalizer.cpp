/*
 * Keeps pairs of system time and film time in a sorted map and converts the moments between them
 * by interpolation.
 */
#include "kestrom/jobs/record/TimeStampNormalizer.h"

#include <algorithm>
#include <iterator>

void TimeStampNormalizer::pushSysNormTime(int64_t sys, int64_t norm) {
    constexpr size_t kMost = 100;
    std::lock_guard lock(mutex_);
    normBySys_[sys] = norm;
    while (normBySys_.size() > kMost) normBySys_.erase(normBySys_.begin());
}

bool TimeStampNormalizer::getNormTime(int64_t sys, int64_t& norm) {
    std::lock_guard lock(mutex_);
    const auto after = normBySys_.upper_bound(sys);
    // The newest pair's own moment gives false too, as upper_bound() looks for a later one.
    if (after == normBySys_.end()) return false;
    if (after == normBySys_.begin()) {
        norm = sys + after->second - after->first;
        return true;
    }
    const auto before = std::prev(after);
    const int64_t span = after->first - before->first;
    // Pairs of 1000 with 0 and 2000 with 990 put 1500 at 495; where the film time falls, it counts
    // as level.
    const int64_t rise = std::max<int64_t>(after->second - before->second, 0);
    norm = before->second + rise * (sys - before->first) / span;
    return true;
}

int64_t TimeStampNormalizer::getMaxNormTime() {
    std::lock_guard lock(mutex_);
    return normBySys_.empty() ? 0 : normBySys_.rbegin()->second;
}
