#include "kestrom/analysis/objects/YOLO11_Track.h"

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "kestrom/analysis/objects/ObjectPainter.h"
#include "kestrom/analysis/objects/YoloClasses.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {
namespace {

constexpr float kLeastOverlap = 0.5f;  // of a track and the detection that shows its outline

std::vector<botsort::Detection> convert_objects_to_detections(const std::vector<Object>& objects) {
    std::vector<botsort::Detection> result;
    result.reserve(objects.size());
    for (const Object& object : objects) {
        const cv::Rect2f& box = object.rect;
        result.push_back({{box.x, box.y, box.width, box.height}, object.label, object.prob});
    }
    return result;
}

TrackedObject toObject(const botsort::Track& track, const std::vector<Object>& detections) {
    const botsort::Box& box = track.get_tlwh();
    TrackedObject result = {.rect = {box[0], box[1], box[2], box[3]},
                            .label = track.get_class_id(),
                            .prob = track.get_score(),
                            .track_id = track.id()};
    const auto shown = std::find_if(detections.begin(), detections.end(), [&](const Object& found) {
        const float common = (found.rect & result.rect).area();
        const float all = found.rect.area() + result.rect.area() - common;
        return found.label == result.label && common / all > kLeastOverlap;
    });
    if (shown != detections.end() && !shown->mask.empty()) {
        result.rect = shown->rect;
        result.mask = Mask(shown->mask);
    }
    return result;
}

// A length cut into about equal parts, none of which is shorter than 16 pixels.
struct Parts {
    int count, length, whole;

    Parts(int whole, int wanted) : count(wanted), length(whole / wanted), whole(whole) {
        if (length > 15) return;
        count = std::max(1, whole / 16);
        length = whole / count;
    }

    cv::Range operator[](int i) const {
        return {i * length, i == count - 1 ? whole : (i + 1) * length};
    }
};

}  // namespace

std::vector<cv::Point2f> TrackedObject::getSelectedPointsFromMask(int maxPoints) const {
    if (maxPoints <= 0 || mask.empty()) return {};
    struct Piece {
        cv::Point2f centre;
        int area;
    };
    std::vector<Piece> pieces;
    const cv::Mat pixels = mask.pixels();
    const int wanted = static_cast<int>(std::sqrt(static_cast<double>(maxPoints)) + 1);
    const Parts rows(pixels.rows, wanted), columns(pixels.cols, wanted);
    for (int i = 0; i < rows.count; ++i) {
        for (int j = 0; j < columns.count; ++j) {
            const cv::Range y = rows[i], x = columns[j];
            cv::Mat labels, measures, centres;
            const int count =
                cv::connectedComponentsWithStats(pixels(y, x), labels, measures, centres);
            for (int piece = 1; piece < count; ++piece) {  // 0 is what lies outside
                pieces.push_back(
                    {cv::Point2f(
                         rect.x + static_cast<float>(x.start + centres.at<double>(piece, 0)),
                         rect.y + static_cast<float>(y.start + centres.at<double>(piece, 1))),
                     measures.at<int>(piece, cv::CC_STAT_AREA)});
            }
        }
    }
    std::sort(pieces.begin(), pieces.end(),
              [](const Piece& a, const Piece& b) { return a.area > b.area; });
    std::vector<cv::Point2f> result;
    for (const Piece& piece : pieces) {
        if (result.size() == static_cast<size_t>(maxPoints)) break;
        result.push_back(piece.centre);
    }
    return result;
}

bool YOLO11_Track::load_botsort(const std::string& paramPath, const std::string& binPath,
                                int frameRate) {
    botsort_ = botsort::createBoTSORT(paramPath, binPath, frameRate);
    return botsort_ != nullptr;
}

int YOLO11_Track::detect_and_track(const cv::Mat& image, std::vector<TrackedObject>& objects) {
    objects.clear();
    if (!botsort_) {
        av_log(nullptr, AV_LOG_ERROR, "[YOLO_Track] Tracker not initialized\n");
        return -1;
    }
    std::vector<Object> found;
    if (detect(image, found) != 0) return -1;
    std::vector<botsort::Detection> detections = convert_objects_to_detections(found);
    for (const auto& track : botsort_->track(detections, image)) {
        if (track->state() == botsort::TrackState::Tracked) {
            objects.push_back(toObject(*track, found));
        }
    }
    av_log(nullptr, AV_LOG_INFO, "[YOLO_Track] Frame processed: %zu detections -> %zu tracks\n",
           found.size(), objects.size());
    return 0;
}

int YOLO11_Track::draw_tracks(cv::Mat& image, const std::vector<TrackedObject>& objects) {
    const cv::Rect2f whole(0, 0, static_cast<float>(image.cols), static_cast<float>(image.rows));
    for (const TrackedObject& object : objects) {
        if (!object.mask.empty() && (object.rect & whole).empty()) {
            av_log(nullptr, AV_LOG_WARNING,
                   "[YOLO_Track] Object rectangle completely outside image bounds, skipping mask "
                   "drawing\n");
            continue;
        }
        const cv::Scalar& colour = objectColour(object.track_id);
        paintMask(image, object.rect, object.mask.pixels(), colour);
        paintBox(image, object.rect, colour, 2);
        paintLabel(image, object.rect,
                   cv::format("ID:%d %s %.1f%%", object.track_id,
                              yoloClassName(object.label).c_str(), object.prob * 100),
                   colour, cv::Scalar::all(255));
    }
    return 0;
}

}  // namespace duzevuzuve
