#pragma once

#include <memory>
#include <opencv2/core.hpp>
#include <string>
#include <vector>

#include "kestrom/analysis/objects/Mask.h"
#include "kestrom/analysis/objects/YOLO11_seg.h"
#include "kestrom/analysis/tracking/BoTSORT.h"

namespace duzevuzuve {

// One object in one frame.
struct TrackedObject {
    cv::Rect2f rect;  // pixels of the frame
    int label = 0;    // of yolo_classes
    float prob = 0;
    int track_id = 0;  // the same in all frames, and of no other object
    Mask mask;         // as large as the box in whole pixels; may be empty

    // The centres of the mask's largest pieces, in pixels of the frame, the largest first. A large
    // piece counts as several, so that the points spread over it.
    std::vector<cv::Point2f> getSelectedPointsFromMask(int maxPoints) const;
};

// Finds the objects in the frames of a film and knows them again from frame to frame: load() and
// load_botsort() once, then detect_and_track() for each frame in order.
class YOLO11_Track : public YOLO11_seg {
public:
    // The network that tells objects apart by their looks, and how many frames a second will come.
    bool load_botsort(const std::string& paramPath, const std::string& binPath, int frameRate);

    // 0, or -1 and no objects: without a tracker, or when the detection fails.
    int detect_and_track(const cv::Mat& image, std::vector<TrackedObject>& objects);
    static int draw_tracks(cv::Mat& image, const std::vector<TrackedObject>& objects);

private:
    std::shared_ptr<botsort::BoTSORT> botsort_;
};

}  // namespace duzevuzuve
