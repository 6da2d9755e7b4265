#include "kestrom/analysis/objects/VisualObject.h"

#include <algorithm>
#include <cmath>
#include <opencv2/dnn.hpp>

#include "kestrom/analysis/objects/YoloClasses.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {
namespace {

constexpr int kBoxValues = 4;
constexpr float kLeastArea = 0.01f;  // of the frame
constexpr size_t kMostDetails = 3;
constexpr float kOtherThanPeople = 1.3f;

struct Candidates {
    std::vector<cv::Rect2d> boxes;
    std::vector<float> scores;
    std::vector<int> classes;
};

Candidates chooseSure(const cv::Mat& rows, float leastScore) {
    Candidates result;
    const int classes = std::min(rows.cols - kBoxValues, static_cast<int>(yolo_classes.size()));
    for (int i = 0; i < rows.rows && classes > 0; ++i) {
        const float* row = rows.ptr<float>(i);
        const float* scores = row + kBoxValues;
        const float* best = std::max_element(scores, scores + classes);
        const bool isBox =
            std::all_of(row, scores, [](float value) { return std::isfinite(value); });
        if (!(*best > leastScore) || !isBox) continue;
        result.boxes.emplace_back(row[0] - row[2] / 2, row[1] - row[3] / 2, row[2], row[3]);
        result.scores.push_back(*best);
        result.classes.push_back(static_cast<int>(best - scores));
    }
    return result;
}

float distanceFromMiddle(float x, float y, cv::Point2f aspect) {
    return std::hypot(x * aspect.x, y * aspect.y) / std::hypot(aspect.x, aspect.y);
}

ObjectDetail toDetail(const cv::Rect2d& box, float score, cv::Size size, cv::Point2f aspect) {
    const cv::Rect2d share(box.x / size.width, box.y / size.height, box.width / size.width,
                           box.height / size.height);
    const cv::Rect2d visible = share & cv::Rect2d(0, 0, 1, 1);
    ObjectDetail detail;
    detail.aspectX = aspect.x;
    detail.aspectY = aspect.y;
    detail.centerX = static_cast<float>(2 * (share.x + share.width / 2) - 1);
    detail.centerY = static_cast<float>(2 * (share.y + share.height / 2) - 1);
    detail.width = static_cast<float>(visible.width);
    detail.height = static_cast<float>(visible.height);
    detail.score = score;
    detail.area = detail.width * detail.height;
    detail.distance = distanceFromMiddle(detail.centerX, detail.centerY, aspect);
    detail.weight = std::sqrt(detail.area) * (1 - 2 * detail.distance / 3);
    return detail;
}

}  // namespace

void VisualObject::refiningInfo() {
    if (details.empty()) return;
    std::stable_sort(
        details.begin(), details.end(),
        [](const ObjectDetail& a, const ObjectDetail& b) { return a.weight > b.weight; });
    const size_t count = std::min(details.size(), kMostDetails);
    double x = 0, y = 0, distances = 0, squares = 0;
    for (size_t i = 0; i < count; ++i) {
        area += details[i].area;
        x += details[i].centerX;
        y += details[i].centerY;
        distances += details[i].distance;
        squares += double{details[i].distance} * details[i].distance;
    }
    const auto number = static_cast<double>(count);
    const double mean = distances / number;
    centerDistance = distanceFromMiddle(static_cast<float>(x / number),
                                        static_cast<float>(y / number), {aspectX, aspectY});
    meanDistance = static_cast<float>(mean);
    distanceDeviation =
        static_cast<float>(std::sqrt(std::max(0.0, squares / number - mean * mean)));
    score = std::sqrt(area) * (1 - (centerDistance + meanDistance + distanceDeviation) / 3);
    if (classId != 0) score /= kOtherThanPeople;
}

VisualObject findMostVisible(const cv::Mat& candidates, cv::Size size, cv::Point2f aspect,
                             const ObjectThresholds& thresholds) {
    const Candidates sure = chooseSure(candidates, thresholds.score);
    std::vector<int> kept;  // one for each place, whatever its class
    cv::dnn::NMSBoxes(sure.boxes, sure.scores, thresholds.score, thresholds.overlap, kept);
    std::map<int, VisualObject> byClass;
    for (int i : kept) {
        const ObjectDetail detail = toDetail(sure.boxes[i], sure.scores[i], size, aspect);
        if (detail.area <= kLeastArea) continue;
        VisualObject& object = byClass[sure.classes[i]];
        object.classId = sure.classes[i];
        object.aspectX = aspect.x;
        object.aspectY = aspect.y;
        object.details.push_back(detail);
    }
    VisualObject best;
    for (auto& [id, object] : byClass) {
        object.refiningInfo();
        if (best.classId < 0 || object.score > best.score) best = object;
    }
    return best;
}

void printVisualObjects(const std::map<int64_t, VisualObject>& objects) {
    for (const auto& [pts, object] : objects) {
        const double seconds = static_cast<double>(pts) / 1e6;
        if (object.details.empty()) {
            av_log(nullptr, AV_LOG_INFO, "visualObjects[%f] = None\n", seconds);
            continue;
        }
        av_log(nullptr, AV_LOG_INFO, "visualObjects[%f] = (%zu %s area %f, distance %f)\n", seconds,
               object.details.size(), yoloClassName(object.classId).c_str(), object.area,
               object.centerDistance);
    }
}

}  // namespace duzevuzuve
