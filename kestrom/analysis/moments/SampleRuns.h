#pragma once

#include <cstdint>
#include <vector>

#include "kestrom/core/AVTimeRange.h"

namespace duzevuzuve {

// Joins samples that follow each other into ranges, from the first one's time to the last one's.
class SampleRuns {
public:
    void add(int64_t time) {
        if (count_++ == 0) first_ = time;
        last_ = time;
    }
    // What comes now belongs together no more with what was. Also after the last sample.
    void cut() {
        constexpr int kFewest = 4;  // fewer tell nothing
        if (count_ >= kFewest) ranges_.emplace_back(first_, last_);
        count_ = 0;
    }
    const std::vector<AVTimeRange>& ranges() const { return ranges_; }

private:
    std::vector<AVTimeRange> ranges_;
    int count_ = 0;
    int64_t first_ = 0;
    int64_t last_ = 0;
};

}  // namespace duzevuzuve
