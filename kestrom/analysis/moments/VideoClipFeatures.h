#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <vector>

#include "kestrom/analysis/moments/VideoSegment.h"
#include "kestrom/analysis/objects/VisualObject.h"
#include "kestrom/core/AVTimeRange.h"

namespace duzevuzuve {

// What was measured in one film, and what follows from it. While the film is analysed, each map has
// a thread that fills it; afterwards all is only read. Times are microseconds.
struct VideoClipFeatures {
    using Scores = std::map<int64_t, double>;
    static constexpr double kSceneThreshold = 11.71875;

    // Once all is measured.
    void updateTotalSceneScore();
    void printFeatures() const;

    int64_t getDuration() const;
    // Between cuts.
    std::vector<AVTimeRange> getScenesRange() const;
    // The parts before and after the strongest change, each at least minDuration long; none when
    // nothing changes there.
    std::vector<AVTimeRange> splitTwoRange(const AVTimeRange& range, int64_t minDuration) const;
    // How much the sharpness may change within a calm stretch: less in a film of good quality.
    double getSmoothThrehold() const;
    // The part, about as long as the target, that shows the main objects best.
    VideoSegment findBestObjectRange(const AVTimeRange& range, int64_t targetDuration) const;

    int width = 0;
    int height = 0;
    double frameRate = 1;
    int64_t bitRate = 256000;  // per second

    // How much a sample differs from the one before, and from those two, three and four before.
    std::array<Scores, 4> sceneScores;
    Scores totalSceneScore;  // the lowest of these, as a flash is no new scene
    Scores blurScores;       // more is less sharp
    std::map<int64_t, VisualObject> visualObjects;
};

}  // namespace duzevuzuve
