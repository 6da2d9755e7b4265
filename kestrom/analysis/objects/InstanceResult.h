#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kestrom/analysis/objects/YOLO11_Track.h"

namespace duzevuzuve {

// What was found in one frame of a film.
struct FrameTrackingResult {
    int32_t frameIndex = 0;  // among all frames of the film
    int64_t frameTime = 0;   // us
    std::vector<TrackedObject> objects;
};

// One object with all frames in which it was found.
struct InstanceResult {
    int32_t label = 0;  // of yolo_classes
    int32_t track_id = 0;
    int32_t instanceIndex = 0;  // among those of its class
    std::vector<TrackedObject> objects;
    std::vector<int32_t> frameIndices;  // of the film, one for each object
    double avg_area = 0;                // of its masks, pixels

    std::string getName() const;  // "person0" is the largest person
};

// The largest first, and numbered by class.
std::vector<InstanceResult> convertToInstanceResults(
    const std::vector<FrameTrackingResult>& frames);

}  // namespace duzevuzuve
