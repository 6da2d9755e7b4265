#pragma once

#include <cstdint>
#include <vector>

#include "kestrom/analysis/moments/VideoClipFeatures.h"

namespace duzevuzuve {

// Finds the moments of an analysed film that are worth keeping: at most one of each scene, in its
// sharpest and calmest stretch, where that shows the main objects best.
class VideoBestSegmentFinder {
public:
    // The features must outlive the finder. The duration, in microseconds, is above 0: moments are
    // about as long.
    VideoBestSegmentFinder(const VideoClipFeatures& features, int64_t duration)
        : features_(features), duration_(duration) {}

    // The best first, up to count, but at least one where the film has any.
    std::vector<AVTimeRange> findBestSegments(int count) const;

private:
    std::vector<AVTimeRange> findScenes(int count) const;
    std::vector<VideoSegment> findCandidates(const AVTimeRange& scene) const;
    std::vector<AVTimeRange> findSmoothStretches(const AVTimeRange& scene) const;
    AVTimeRange widen(const VideoSegment& segment) const;
    AVTimeRange expandToParentRange(AVTimeRange range, const AVTimeRange& parent) const;

    const VideoClipFeatures& features_;
    const int64_t duration_;
};

}  // namespace duzevuzuve
