#pragma once

#include <cstdint>
#include <vector>

#include "kestrom/core/AVTimeRange.h"

namespace duzevuzuve {

struct Spread {
    // All 0 for no values.
    static Spread of(const std::vector<double>& values);

    double mean = 0;
    double deviation = 0;
};

// How well a stretch shows people and things.
struct ObjectPresence {
    double worth() const;

    Spread scores;     // of the main objects in the samples that show any
    double ratio = 0;  // of those samples to all
};

// A stretch of a film that may be worth keeping. Times are microseconds.
struct VideoSegment {
    // Which of two a film should show. Mind that this is no order: a may excel b, b excel c and c
    // excel a.
    bool excellentThan(const VideoSegment& other) const;

    int64_t targetDuration = 0;  // above 0: what was asked for
    AVTimeRange scene;
    AVTimeRange range;      // of the scene: as sharp, or as restless, all over
    AVTimeRange bestRange;  // of that, about as long as the target
    bool smooth = false;    // its sharpness hardly changes
    Spread blur;            // more is less sharp
    ObjectPresence objects;

private:
    double getTimeStableFactor() const;
    double getTimeImportance() const;
    double getBaseScore() const;
    bool hasObjects() const;

    friend std::vector<VideoSegment> rankSegments(std::vector<VideoSegment> segments);
};

// The best first.
std::vector<VideoSegment> rankSegments(std::vector<VideoSegment> segments);

}  // namespace duzevuzuve
