#include "kestrom/analysis/objects/YOLO11_seg.h"

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "kestrom/analysis/nn/Pictures.h"
#include "kestrom/analysis/objects/ObjectPainter.h"
#include "kestrom/analysis/objects/YoloClasses.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {
namespace {

constexpr float kLeastScore = 0.25f;
constexpr float kMostOverlap = 0.45f;
constexpr int kStrides[] = {8, 16, 32};
constexpr int kBins = 16;  // each side's distance is a mean over so many, by their likelihood
constexpr int kBoxValues = 4 * kBins;
constexpr int kLongestSide = 4096;

float sigmoid(float x) {
    return 1 / (1 + std::exp(-x));
}

int toMultiple(int size, int of) {
    return (size + of - 1) / of * of;
}

// The distance from an anchor to one side of its box, in strides.
float distance(const float* bins) {
    const float highest = *std::max_element(bins, bins + kBins);
    float sum = 0, weighted = 0;
    for (int i = 0; i < kBins; ++i) {
        const float share = std::exp(bins[i] - highest);
        sum += share;
        weighted += static_cast<float>(i) * share;
    }
    return weighted / sum;
}

void qsort_descent_inplace(std::vector<Object>& objects, int left, int right) {
    int i = left, j = right;
    const float pivot = objects[(left + right) / 2].prob;
    while (i <= j) {
        while (objects[i].prob > pivot) ++i;
        while (objects[j].prob < pivot) --j;
        if (i <= j) std::swap(objects[i++], objects[j--]);
    }
    if (left < j) qsort_descent_inplace(objects, left, j);
    if (i < right) qsort_descent_inplace(objects, i, right);
}

// Of several boxes of one class in the same place, the surest stays. The surest come first.
std::vector<Object> withoutOverlaps(const std::vector<Object>& objects) {
    std::vector<Object> kept;
    for (const Object& object : objects) {
        const bool covered = std::any_of(kept.begin(), kept.end(), [&](const Object& other) {
            const float common = (object.rect & other.rect).area();
            const float all = object.rect.area() + other.rect.area() - common;
            return other.label == object.label && common / all > kMostOverlap;
        });
        if (!covered) kept.push_back(object);
    }
    return kept;
}

}  // namespace

// The picture is shrunk or enlarged to the wanted size and lies in the middle of a grey one whose
// sides are multiples of the largest stride.
struct YOLO11_seg::Letterbox {
    float scale;
    cv::Size picture, whole;
    cv::Point corner;

    Letterbox(const cv::Mat& image, int target) {
        const auto size = static_cast<float>(target);
        const auto width = static_cast<float>(image.cols), height = static_cast<float>(image.rows);
        if (image.cols <= image.rows) {
            scale = size / height;
            picture = {std::max(1, static_cast<int>(scale * width)), target};
        } else {
            scale = size / width;
            picture = {target, std::max(1, static_cast<int>(scale * height))};
        }
        whole = {toMultiple(picture.width, 32), toMultiple(picture.height, 32)};
        corner = {(whole.width - picture.width) / 2, (whole.height - picture.height) / 2};
    }

    cv::Rect2f toImage(const cv::Rect2f& box, const cv::Mat& image) const {
        const auto place = [&](float at, int border, int size) {
            return std::clamp((at - static_cast<float>(border)) / scale, 0.f,
                              static_cast<float>(size - 1));
        };
        const cv::Point2f first(place(box.x, corner.x, image.cols),
                                place(box.y, corner.y, image.rows));
        const cv::Point2f last(place(box.x + box.width, corner.x, image.cols),
                               place(box.y + box.height, corner.y, image.rows));
        return {first, last};
    }
};

// What the network says, after a look at whether it can mean anything.
struct YOLO11_seg::Outputs {
    cv::Mat anchors;     // a row for each: the box's bins, then a number for each class
    cv::Mat parts;       // a row for each: how much of each prototype makes up the object's mask
    cv::Mat prototypes;  // 1 x number x height x width

    Outputs() = default;
    Outputs(const std::vector<cv::Mat>& blobs, const cv::Size& input) {
        int count = 0;
        for (int stride : kStrides) count += input.width / stride * (input.height / stride);
        if (blobs[0].dims != 3 || blobs[1].dims != 3 || blobs[2].dims != 4) return;
        const int classes = blobs[0].size[2] - kBoxValues;
        const bool fits = blobs[0].size[1] == count && blobs[1].size[1] == count && classes > 0 &&
                          static_cast<size_t>(classes) <= yolo_classes.size() &&
                          blobs[1].size[2] == blobs[2].size[1];
        if (!fits) return;
        anchors = blobs[0].reshape(1, count);
        parts = blobs[1].reshape(1, count);
        prototypes = blobs[2];
    }

    std::vector<Object> proposals(const cv::Size& input) const {
        std::vector<Object> result;
        int anchor = 0;
        for (int stride : kStrides) {
            for (int y = 0; y < input.height / stride; ++y) {
                for (int x = 0; x < input.width / stride; ++x, ++anchor) {
                    addProposal(anchor, stride, x, y, result);
                }
            }
        }
        return result;
    }

    // Which pixels of the box belong to the object. The mask of the whole picture is small and
    // would be enlarged to `size`; only what lies in the box is computed.
    cv::Mat mask(const Object& object, const cv::Size& size, cv::Point2f corner) const {
        cv::Mat result(static_cast<int>(object.rect.height), static_cast<int>(object.rect.width),
                       CV_8U);
        if (result.empty()) return {};
        const auto places = [](int from, int to, float first, int count) {
            const std::vector<nn::Place> all = nn::Place::all(from, to);
            std::vector<nn::Place> result;
            for (int i = 0; i < count; ++i) {
                result.push_back(all[std::min(static_cast<int>(first) + i, to - 1)]);
            }
            return result;
        };
        const auto rows =
            places(prototypes.size[2], size.height, corner.y + object.rect.y, result.rows);
        const auto columns =
            places(prototypes.size[3], size.width, corner.x + object.rect.x, result.cols);
        const cv::Rect part(cv::Point(columns.front().first, rows.front().first),
                            cv::Point(columns.back().second + 1, rows.back().second + 1));
        const cv::Mat small = smallMask(object.anchorIndex, part);
        for (int y = 0; y < result.rows; ++y) {
            const auto [first, second, down] = rows[y];
            const float* top = small.ptr<float>(first - part.y) - part.x;
            const float* bottom = small.ptr<float>(second - part.y) - part.x;
            auto* out = result.ptr<uint8_t>(y);
            for (int x = 0; x < result.cols; ++x) {
                const auto [left, right, share] = columns[x];
                const float above = top[left] + (top[right] - top[left]) * share;
                const float below = bottom[left] + (bottom[right] - bottom[left]) * share;
                out[x] = above + (below - above) * down > 0.5f;
            }
        }
        return result;
    }

private:
    void addProposal(int anchor, int stride, int x, int y, std::vector<Object>& result) const {
        const float* row = anchors.ptr<float>(anchor);
        const float* best = std::max_element(row + kBoxValues, row + anchors.cols);
        const float score = sigmoid(*best);
        if (!(score >= kLeastScore)) return;
        float sides[4];  // left, top, right, bottom
        for (int i = 0; i < 4; ++i) {
            sides[i] = static_cast<float>(stride) * distance(row + i * kBins);
            if (!std::isfinite(sides[i])) return;
        }
        const float centreX = (static_cast<float>(x) + 0.5f) * static_cast<float>(stride);
        const float centreY = (static_cast<float>(y) + 0.5f) * static_cast<float>(stride);
        Object object;
        object.rect = {centreX - sides[0], centreY - sides[1], sides[0] + sides[2],
                       sides[1] + sides[3]};
        object.label = static_cast<int>(best - row) - kBoxValues;
        object.prob = score;
        object.anchorIndex = anchor;
        result.push_back(object);
    }

    cv::Mat smallMask(int anchor, const cv::Rect& part) const {
        cv::Mat result = cv::Mat::zeros(part.size(), CV_32F);
        const float* shares = parts.ptr<float>(anchor);
        for (int i = 0; i < parts.cols; ++i) {
            const cv::Mat prototype(prototypes.size[2], prototypes.size[3], CV_32F,
                                    const_cast<float*>(prototypes.ptr<float>(0, i)));
            cv::scaleAdd(prototype(part), shares[i], result, result);
        }
        for (int y = 0; y < part.height; ++y) {
            float* row = result.ptr<float>(y);
            for (int x = 0; x < part.width; ++x) row[x] = sigmoid(row[x]);
        }
        return result;
    }
};

int YOLO11_seg::load(const char* paramPath, const char* binPath, bool) {
    if (!paramPath || !binPath) {
        av_log(nullptr, AV_LOG_ERROR, "YOLO model setting error\n");
        return -1;
    }
    const auto failed = [this](const char* kind, const char* path) {
        av_log(nullptr, AV_LOG_ERROR, "Failed to load YOLO %s file %s ret = %d\n", kind, path, -1);
        av_log(nullptr, AV_LOG_ERROR, "%s\n", net_.error().c_str());
        return -1;
    };
    if (!net_.loadParam(paramPath)) return failed("param", paramPath);
    if (!net_.loadModel(binPath)) return failed("bin", binPath);
    return 0;
}

void YOLO11_seg::set_det_target_size(int size) {
    detTargetSize_ = std::clamp(size, 32, kLongestSide);
}

int YOLO11_seg::detect(const cv::Mat& image, std::vector<Object>& objects) {
    if (image.empty()) return 0;
    const Letterbox box(image, detTargetSize_);
    Outputs outputs;
    if (!run(box, image, outputs)) return -1;
    std::vector<Object> found = outputs.proposals(box.whole);
    if (found.empty()) return 0;
    qsort_descent_inplace(found, 0, static_cast<int>(found.size()) - 1);
    found = withoutOverlaps(found);

    const cv::Size masks(static_cast<int>(static_cast<float>(box.whole.width) / box.scale),
                         static_cast<int>(static_cast<float>(box.whole.height) / box.scale));
    const cv::Point2f corner = cv::Point2f(box.corner) / box.scale;
    for (Object& object : found) {
        object.rect = box.toImage(object.rect, image);
        object.mask = outputs.mask(object, masks, corner);
    }
    std::sort(found.begin(), found.end(),
              [](const Object& a, const Object& b) { return a.rect.area() > b.rect.area(); });
    objects = std::move(found);
    return 0;
}

bool YOLO11_seg::run(const Letterbox& box, const cv::Mat& image, Outputs& outputs) {
    cv::resize(image, resized_, box.picture, 0, 0, cv::INTER_LINEAR);
    input_.create(std::vector<int>{1, 3, box.whole.height, box.whole.width}, CV_32F);
    input_.setTo(114 / 255.f);
    const int first = convertToRGB_ ? 2 : 0;
    nn::writePicture(resized_, {{{first, 1 / 255.f}, {1, 1 / 255.f}, {2 - first, 1 / 255.f}}},
                     input_, box.corner);
    if (!net_.run({{"in0", input_}}, {"out0", "out1", "out2"}, blobs_)) {
        av_log(nullptr, AV_LOG_ERROR, "%s\n", net_.error().c_str());
        return false;
    }
    outputs = Outputs(blobs_, box.whole);
    if (!outputs.anchors.empty()) return true;
    av_log(nullptr, AV_LOG_ERROR, "The YOLO model's outputs have impossible sizes\n");
    return false;
}

int YOLO11_seg::draw(cv::Mat& image, const std::vector<Object>& objects) {
    for (size_t i = 0; i < objects.size(); ++i) {
        const Object& object = objects[i];
        const cv::Scalar& colour = objectColour(static_cast<int>(i));
        paintMask(image, object.rect, object.mask, colour);
        paintBox(image, object.rect, colour, 1);
        paintLabel(image, object.rect,
                   cv::format("%s %.1f%%", yoloClassName(object.label).c_str(), object.prob * 100),
                   cv::Scalar::all(255), cv::Scalar::all(0));
    }
    return 0;
}

}  // namespace duzevuzuve
