/*
 * Regroups tracking results from frames to objects. Detections with the same track id are gathered
 * into one instance, in the order of the frames; then the instances are sorted by average mask
 * area and numbered within their class. The numbers follow the sorting, so getName() is only
 * meaningful afterwards.
 */
#include "kestrom/analysis/objects/InstanceResult.h"

#include <algorithm>
#include <map>

#include "kestrom/analysis/objects/YoloClasses.h"

namespace duzevuzuve {
namespace {

// Frames without an outline don't count.
double calculateAverageArea(const std::vector<TrackedObject>& objects) {
    // Masks of 100 and 300 pixels and one empty mask give 200, not 133. With no outline at all the
    // area is 0, which sorts the object last.
    int64_t sum = 0;
    int count = 0;
    for (const TrackedObject& object : objects) {
        sum += object.mask.area();
        count += !object.mask.empty();
    }
    return count ? static_cast<double>(sum) / count : 0;
}

}  // namespace

std::string InstanceResult::getName() const {
    return yoloClassName(label) + std::to_string(instanceIndex);
}

std::vector<InstanceResult> convertToInstanceResults(
    const std::vector<FrameTrackingResult>& frames) {
    std::map<int32_t, InstanceResult> byTrack;
    for (const FrameTrackingResult& frame : frames) {
        for (const TrackedObject& object : frame.objects) {
            InstanceResult& instance = byTrack[object.track_id];
            // The first detection of a track decides its label; later ones with another label
            // don't change it.
            if (instance.objects.empty()) {
                instance.label = object.label;
                instance.track_id = object.track_id;
            }
            instance.objects.push_back(object);
            instance.frameIndices.push_back(frame.frameIndex);
        }
    }
    std::vector<InstanceResult> result;
    for (auto& [id, instance] : byTrack) {
        instance.avg_area = calculateAverageArea(instance.objects);
        result.push_back(std::move(instance));
    }
    // The map gave ascending track ids, and a stable sort keeps that order among equal areas, so
    // the numbering is repeatable.
    std::stable_sort(result.begin(), result.end(),
                     [](const auto& a, const auto& b) { return a.avg_area > b.avg_area; });
    std::map<int32_t, int32_t> counts;
    // Labels 0, 2, 0 in this order get the numbers 0, 0, 1.
    for (InstanceResult& instance : result) instance.instanceIndex = counts[instance.label]++;
    return result;
}

}  // namespace duzevuzuve
