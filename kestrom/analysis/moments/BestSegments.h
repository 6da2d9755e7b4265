#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/analysis/moments/VideoClipFeatures.h"

// Chooses the best moments of analysed films. Times and durations are microseconds; durations are
// above 0.
namespace duzevuzuve {

struct AnalysedInput {
    std::string file;
    AVTimeRange range;
    std::shared_ptr<const VideoClipFeatures> features;  // null when it wasn't analysed
};

struct ClipSegment {
    int index = 0;  // of the input
    std::string file;
    AVTimeRange range;
    int prior = 0;      // its place among those of the input: 0 is the best
    bool found = true;  // false when it is the whole input, because nothing stands out there
};

// Of one input, in the order of their times, each up to maxDuration long. Empty when there is no
// such input.
std::vector<ClipSegment> findBestSegments(const std::vector<AnalysedInput>& inputs, int index,
                                          int count, int64_t maxDuration);

// One for each duration, in the order of the inputs and their times. They repeat when there are too
// few.
std::vector<ClipSegment> findBestFixDurSegments(const std::vector<AnalysedInput>& inputs,
                                                const std::vector<int64_t>& durations);

}  // namespace duzevuzuve
