#pragma once

#include <cstdint>
#include <map>
#include <opencv2/core.hpp>
#include <vector>

namespace duzevuzuve {

// Where one object lies in a frame, and how much it strikes the eye.
struct ObjectDetail {
    float aspectX = 1, aspectY = 1;  // the frame's proportions
    float centerX = 0, centerY = 0;  // -1 is the left and the top edge, 1 the right and the bottom
    float width = 0, height = 0;     // as shares of the frame, without what lies outside
    float score = 0;
    float weight = 0;
    float area = 0;
    float distance = 0;  // from the middle: 1 in a corner
};

// All objects of one class in a frame.
struct VisualObject {
    int classId = -1;  // of yolo_classes; -1 when there is nothing
    std::vector<ObjectDetail> details;
    float aspectX = 1, aspectY = 1;

    // Filled by refiningInfo(), from the three objects that weigh most.
    float area = 0;
    float centerDistance = 0;  // of the point between them, from the middle
    float meanDistance = 0;
    float distanceDeviation = 0;
    float score = 0;  // large and near the middle is best; people count more
    void refiningInfo();
};

struct ObjectThresholds {
    float score = 0.45f;
    float overlap = 0.5f;
};

// The class that strikes the eye most among a network's candidates (YoloModelDetector::detect),
// whose boxes are pixels of a picture of this size. A small object is none.
VisualObject findMostVisible(const cv::Mat& candidates, cv::Size size, cv::Point2f aspect,
                             const ObjectThresholds& thresholds = {});

// One line in the log for each frame, by its time in microseconds.
void printVisualObjects(const std::map<int64_t, VisualObject>& objects);

}  // namespace duzevuzuve
