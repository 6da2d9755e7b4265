/*
 * Scores stretches of film and ranks them. The base score joins sharpness, calm, length and the
 * room around the target. excellentThan then brings in the objects: by their worth if both
 * stretches have some, else by doubling the score of the one that has. rankSegments sorts with
 * that comparison.
 */
#include "kestrom/analysis/moments/VideoSegment.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace duzevuzuve {

Spread Spread::of(const std::vector<double>& values) {
    if (values.empty()) return {};
    const auto count = double(values.size());
    double sum = 0, squares = 0;
    for (const double value : values) sum += value;
    const double mean = sum / count;
    for (const double value : values) squares += (value - mean) * (value - mean);
    return {mean, std::sqrt(squares / count)};
}

double ObjectPresence::worth() const {
    // Mean 0.8, deviation 0.4 and ratio 0.25 give 0.5 * 0.8 * 0.935, about 0.37. However restless
    // the scores are, the last factor stays above 0.7.
    const double restlessness = scores.deviation / std::max(scores.mean, 0.05);
    return std::sqrt(ratio) * scores.mean * std::sqrt(1 - 0.25 * std::min(restlessness, 2.0));
}

// How far the stretch has room for the target, and some more around it.
double VideoSegment::getTimeStableFactor() const {
    const auto target = double(targetDuration);
    // For a target of 10 s enough is 1.4, so 14 s. A stretch of 7 s then gets the cube root of
    // 0.5, about 0.79.
    const double enough = 1 + std::max(std::max(0.3 * target, 4e6) / target, 0.1);
    return std::cbrt(std::min(double(range.getDuration()) / target, enough) / enough);
}

double VideoSegment::getTimeImportance() const {
    const double filled = double(bestRange.getDuration()) / double(targetDuration);
    return std::cbrt(std::clamp(filled, 0.1, 2.0)) * getTimeStableFactor();
}

double VideoSegment::getBaseScore() const {
    const double sharpness = std::sqrt(1 / std::max(blur.mean + blur.deviation, 3.0));
    return getTimeImportance() * std::sqrt(smooth ? sharpness : 0.7 * sharpness);
}

bool VideoSegment::hasObjects() const {
    return objects.ratio >= 0.1;
}

bool VideoSegment::excellentThan(const VideoSegment& other) const {
    const double mine = getBaseScore(), others = other.getBaseScore();
    if (hasObjects() && other.hasObjects())
        return mine * objects.worth() > others * other.objects.worth();
    // With base scores 1, 0.6 and 1.5 and worths 0.2, 0.5 and no objects, the second beats the
    // first, the first beats the third, and the third beats the second.
    return mine * (hasObjects() ? 2 : 1) > others * (other.hasObjects() ? 2 : 1);
}

// Among those with objects, and among those without, the relation is an order. So each kind is
// sorted by itself, and then they are merged.
std::vector<VideoSegment> rankSegments(std::vector<VideoSegment> segments) {
    const auto better = [](const VideoSegment& a, const VideoSegment& b) {
        return a.excellentThan(b);
    };
    const auto begin = segments.begin(), end = segments.end();
    const auto others = std::stable_partition(
        begin, end, [](const VideoSegment& segment) { return segment.hasObjects(); });
    std::stable_sort(begin, others, better);
    std::stable_sort(others, end, better);
    std::vector<VideoSegment> ranked;
    // On a tie the one with objects goes first, as merge prefers its first range.
    std::merge(begin, others, others, end, std::back_inserter(ranked), better);
    return ranked;
}

}  // namespace duzevuzuve
