/*
 * Holds an editable speed curve twice: as lists of points, which are read and cut, and inside the
 * calculator, which converts between media time and real time. The setters renew both together,
 * since the two must describe the same curve. trimRange() picks the points between two cuts and
 * works out a speed for a cut that hits no point.
 */
#include "kestrom/media/speed/VariantSpeedAdjuster.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/SaturatingCast.h"

namespace duzevuzuve {

// The lists stay as given even if the calculator refuses them. So getPointNum() can count points
// of a curve that plays at speed 1.
VariantSpeedAdjuster::VariantSpeedAdjuster(std::vector<int64_t> rawUs, std::vector<float> speeds)
    : rawUs_(std::move(rawUs)), speeds_(std::move(speeds)) {
    calculator_.setAdjustPoints(rawUs_, speeds_);
}

void VariantSpeedAdjuster::setPoints(const std::vector<int64_t>& rawMs,
                                     const std::vector<float>& speeds) {
    std::vector<int64_t> rawUs;
    for (const int64_t ms : rawMs) rawUs.push_back(ms * 1000);
    *this = VariantSpeedAdjuster(std::move(rawUs), speeds);
}

void VariantSpeedAdjuster::setRatioPoints(const std::vector<float>& ratios,
                                          const std::vector<float>& speeds, int64_t startMs,
                                          int64_t endMs) {
    const auto length = static_cast<float>((endMs - startMs) * 1000);
    std::vector<int64_t> rawUs;
    for (const float ratio : ratios) {
        // For 2000 to 6000 ms, a ratio of 0.25 gives an offset of 1000000 us and a point at
        // 3000000 us. The clamp keeps a huge ratio from overflowing the sum with the start.
        const int64_t offset = saturatedInt64(length * ratio);
        rawUs.push_back(startMs * 1000 + std::clamp(offset, -kFarthestUs, kFarthestUs));
    }
    *this = VariantSpeedAdjuster(std::move(rawUs), speeds);
}

void VariantSpeedAdjuster::setPointsStr(const std::string& curve) {
    // The points are read back from the calculator, so here a refused curve leaves the lists
    // empty.
    calculator_.setAdjustPoints(curve);
    rawUs_.clear();
    speeds_.clear();
    for (int i = 0; i < calculator_.getPointCount(); ++i) {
        rawUs_.push_back(calculator_.getPointPtsUs(i));
        speeds_.push_back(calculator_.getPointSpeed(i));
    }
}

std::string VariantSpeedAdjuster::getPointsStr() const {
    return VariantSpeedCalculator::vectorToPointsStr(rawUs_, speeds_);
}

int64_t VariantSpeedAdjuster::getPointPtsMs(int index) const {
    return index >= 0 && index < getPointNum() ? rawUs_[index] : 0;
}

float VariantSpeedAdjuster::getPointSpeed(int index) const {
    return index >= 0 && index < static_cast<int>(speeds_.size()) ? speeds_[index] : 1.0F;
}

int64_t VariantSpeedAdjuster::getRealDurationMs(int64_t startMs, int64_t endMs) const {
    // Subtracting in microseconds rounds only once; a reversed range gives 0.
    return std::max<int64_t>(getRealPtsUs(endMs * 1000) - getRealPtsUs(startMs * 1000), 0) / 1000;
}

int64_t VariantSpeedAdjuster::getTotalRealDurationMs() const {
    if (getPointNum() < 2) return 0;
    return std::max<int64_t>(getRealPtsUs(rawUs_.back()) - getRealPtsUs(rawUs_.front()), 0) / 1000;
}

// The speed at a cut with which the piece up to its neighbour keeps its length.
double VariantSpeedAdjuster::speedAtCut(int64_t cut, int64_t neighbour,
                                        double neighbourSpeed) const {
    constexpr double kSlowest = 0.1;
    const auto raw = static_cast<double>(neighbour - cut);
    const auto real = static_cast<double>(getRealPtsUs(neighbour) - getRealPtsUs(cut));
    if (real == 0) return std::max(neighbourSpeed, kSlowest);
    // A ramp's mean speed is half the sum of its end speeds, so the missing one is twice the mean
    // minus the other. If 3 s of media play in 2 s, the mean is 1.5, and a neighbour at 2 gives 1
    // at the cut. For an end cut both differences are negative and their signs cancel. Where the
    // floor applies, the length isn't kept exactly.
    return std::max(2 * std::abs(raw / real) - neighbourSpeed, kSlowest);
}

// None where no point lies at that time: `behind` is the first one after it.
std::optional<double> VariantSpeedAdjuster::speedOfPoint(int64_t time, size_t behind) const {
    // `behind` must be at least 1. It matches by itself only when after() has held it at the last
    // point. Of several points at one time, `behind - 1` is the last, which has the speed after a
    // leap.
    for (const size_t k : {behind, behind - 1}) {
        if (rawUs_[k] == time) return speeds_[k];
    }
    return std::nullopt;
}

// On the S that leads to a point.
double VariantSpeedAdjuster::speedBefore(size_t point, int64_t time) const {
    // Needs two points at different times with `time` between them. A quarter of the way from
    // speed 1 to 3, the share is about 0.15 and the speed about 1.29.
    const double x = static_cast<double>(time - rawUs_[point - 1]) /
                     static_cast<double>(rawUs_[point] - rawUs_[point - 1]);
    const double share = (std::sin((x - 0.5) * std::numbers::pi) + 1) / 2;
    return speeds_[point - 1] + (speeds_[point] - speeds_[point - 1]) * share;
}

std::unique_ptr<VariantSpeedAdjuster> VariantSpeedAdjuster::trimRange(int64_t startMs,
                                                                      int64_t endMs) const {
    const size_t count = calculator_.getPointCount();
    if (count < 2) return nullptr;  // also when the points make no curve
    // The cuts can't reach beyond the first and last point. The result keeps the times of the
    // whole curve; it isn't moved to 0.
    const int64_t start = std::max(rawUs_.front(), startMs * 1000);
    const int64_t end = std::min(rawUs_.back(), endMs * 1000);
    if (start >= end) return nullptr;

    // The first points behind either cut.
    const auto after = [&](int64_t time) {
        const auto found = std::upper_bound(rawUs_.begin(), rawUs_.end(), time);
        return std::min<size_t>(found - rawUs_.begin(), count - 1);
    };
    const size_t i = after(start);
    const size_t j = after(end);
    std::optional<double> startSpeed = speedOfPoint(start, i);
    std::optional<double> endSpeed = speedOfPoint(end, j);
    if (i < j) {  // with points between the cuts
        if (!startSpeed) startSpeed = speedAtCut(start, rawUs_[i], speeds_[i]);
        if (!endSpeed) endSpeed = speedAtCut(end, rawUs_[j - 1], speeds_[j - 1]);
    } else {
        // Both cuts lie between the same two points. If neither hits one, the start is read off
        // the S, and the end is then chosen so that the piece keeps its length.
        if (!startSpeed)
            startSpeed = endSpeed ? speedAtCut(start, end, *endSpeed) : speedBefore(i, start);
        if (!endSpeed) endSpeed = speedAtCut(end, start, *startSpeed);
    }

    std::vector<int64_t> rawUs{start};
    std::vector<float> speeds{static_cast<float>(*startSpeed)};
    const auto add = [&](int64_t time, double speed) {
        if (time == rawUs.back()) return;  // of a leap, the speed before it
        rawUs.push_back(time);
        speeds.push_back(static_cast<float>(speed));
    };
    // An inner point exactly at the end is added here already, and add() then ignores the second
    // one.
    for (size_t k = i; k < j; ++k) add(rawUs_[k], speeds_[k]);
    add(end, *endSpeed);
    return std::make_unique<VariantSpeedAdjuster>(std::move(rawUs), std::move(speeds));
}

}  // namespace duzevuzuve
