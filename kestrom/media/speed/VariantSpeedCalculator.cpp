/*
 * Turns the points of a speed curve into a gapless list of ranges, each of one speed, and converts
 * times between the media and real playing by looking up the range. Points arrive as structs, as
 * two lists or as text, and all end in the same setter, which checks them, tidies a copy and
 * builds the ranges. The given points are kept beside the ranges so that they can be read back.
 * Before the first point and after the last, the speed is 1.
 */
#include "kestrom/media/speed/VariantSpeedCalculator.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <sstream>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PlainText.h"
#include "kestrom/core/SaturatingCast.h"

namespace duzevuzuve {
namespace {

constexpr int64_t kOpen = std::numeric_limits<int64_t>::max();
// Points must lie further apart than this to stay separate.
constexpr int64_t kMergeDistanceUs = 50000;
constexpr int64_t kRampStepUs = 200000;   // of real time
constexpr int64_t kMostRanges = 1 << 18;  // 14 hours of ramps; whatever a curve names, memory stays

// Speeds are divided by, so 0 can't be used, and NaN would slip through the clamp in normalise().
bool isSpeed(float speed) {
    return std::isfinite(speed) && speed > 0;
}

}  // namespace

VariantSpeedDiscreteRange::VariantSpeedDiscreteRange(int64_t rawStart, int64_t rawEnd, float speed,
                                                     int64_t realStart)
    : rawStart(rawStart), rawEnd(rawEnd), speed(speed), realStart(realStart), realEnd(kOpen) {
    // Uses the range's own conversion, so the next range begins exactly where this one ends.
    if (rawEnd != kOpen) realEnd = getRealPtsUs(rawEnd);
}

// From raw 1 s at speed 2 with a real start of 1 s, raw 3 s is played at 2 s. Times before the
// range count as its start.
int64_t VariantSpeedDiscreteRange::getRealPtsUs(int64_t raw) const {
    const float played = static_cast<float>(std::max<int64_t>(raw - rawStart, 0)) / speed;
    return saturatedInt64(played + static_cast<float>(realStart));
}

// The inverse of getRealPtsUs(), up to the rounding of floats.
int64_t VariantSpeedDiscreteRange::getRawPtsUs(int64_t real) const {
    const float played = static_cast<float>(std::max<int64_t>(real - realStart, 0));
    return saturatedInt64(std::fmaf(played, speed, static_cast<float>(rawStart)));
}

void VariantSpeedCalculator::setAdjustPoints(const std::vector<VariantSpeedAdjustPoint>& points) {
    givenPoints_.clear();
    // Unusable points are dropped as a whole, and everything then plays at speed 1.
    if (areUsable(points)) givenPoints_ = points;
    for (VariantSpeedAdjustPoint& point : givenPoints_)
        point.rawUs = std::min(point.rawUs, kFarthestUs);
    buildRanges();
    // Must come last: VariantSpeedBase builds its sample map from the finished ranges.
    onSetAdjustPoints();
}

void VariantSpeedCalculator::setAdjustPoints(const std::vector<int64_t>& rawUs,
                                             const std::vector<float>& speeds) {
    std::vector<VariantSpeedAdjustPoint> points;
    for (size_t i = 0; i < std::min(rawUs.size(), speeds.size()); ++i) {
        points.emplace_back(rawUs[i], speeds[i]);
    }
    // Outside the curve the speed is 1, so it leaps to the first point's speed there and back to 1
    // at the last.
    if (!points.empty()) points.front().inSpeed = points.back().outSpeed = 1.0F;
    setAdjustPoints(points);
}

void VariantSpeedCalculator::setAdjustPoints(const std::string& curve) {
    std::vector<int64_t> rawUs;
    std::vector<float> speeds;
    pointsStrToVector(curve, rawUs, speeds);
    setAdjustPoints(rawUs, speeds);
}

bool VariantSpeedCalculator::areUsable(const std::vector<VariantSpeedAdjustPoint>& points) {
    if (points.size() < 2) return false;
    int64_t previous = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const VariantSpeedAdjustPoint& point = points[i];
        // Starting from 0 refuses negative times too. Equal times are allowed; they make a leap.
        if (point.rawUs < previous) {
            av_log(nullptr, AV_LOG_ERROR,
                   "variantSpeed points is not monotonous increment %d: %f -> %f\n",
                   static_cast<int>(i), previous / 1e6, point.rawUs / 1e6);
            return false;
        }
        if (!isSpeed(point.inSpeed) || !isSpeed(point.outSpeed)) {
            av_log(nullptr, AV_LOG_ERROR, "variantSpeed point %d has no usable speed: %f, %f\n",
                   static_cast<int>(i), point.inSpeed, point.outSpeed);
            return false;
        }
        previous = point.rawUs;
    }
    return true;
}

// Begins at 0 with speed 1, and joins points that lie too close together.
std::vector<VariantSpeedAdjustPoint> VariantSpeedCalculator::normalise() const {
    constexpr float kSlowest = 0.01F;
    constexpr float kFastest = 100.0F;
    std::vector<VariantSpeedAdjustPoint> points{{0, 1.0F}};
    for (VariantSpeedAdjustPoint point : givenPoints_) {
        point.inSpeed = std::clamp(point.inSpeed, kSlowest, kFastest);
        point.outSpeed = std::clamp(point.outSpeed, kSlowest, kFastest);
        VariantSpeedAdjustPoint& last = points.back();
        if (point.rawUs - last.rawUs > kMergeDistanceUs) {
            points.push_back(point);
            continue;
        }
        // Points at 1000 and 1040 ms become one at 1020 ms, with the first one's speed before it
        // and the second one's after it. The point at 0 never moves, or the curve would no longer
        // begin there.
        if (points.size() > 1) last.rawUs += (point.rawUs - last.rawUs) / 2;
        last.outSpeed = point.outSpeed;
    }
    return points;
}

int64_t VariantSpeedCalculator::nextRealStart() const {
    return ranges_.empty() ? 0 : ranges_.back().realEnd;
}

void VariantSpeedCalculator::buildRanges() {
    ranges_.clear();
    const auto points = normalise();
    for (size_t i = 1; i < points.size(); ++i) {
        const VariantSpeedAdjustPoint& from = points[i - 1];
        const VariantSpeedAdjustPoint& to = points[i];
        // Equal speeds need just one range; otherwise the ramp is cut into steps.
        if (std::abs(from.outSpeed - to.inSpeed) < 1e-10F) {
            ranges_.emplace_back(from.rawUs, to.rawUs, from.outSpeed, nextRealStart());
        } else {
            addRamp(from, to);
        }
    }
    // This range has no end, so the list is never empty after a build, even without points.
    ranges_.emplace_back(points.size() > 1 ? points.back().rawUs : 0, kOpen, 1.0F, nextRealStart());
}

void VariantSpeedCalculator::addRamp(const VariantSpeedAdjustPoint& from,
                                     const VariantSpeedAdjustPoint& to) {
    const float first = from.outSpeed;
    const float last = to.inSpeed;
    // The S is symmetric, so its mean speed is half the sum of both ends: 3 s of media from speed
    // 1 to 2 take 2 s, which makes 10 steps of 0.2 s.
    const int64_t duration =
        saturatedInt64(2 * static_cast<float>(to.rawUs - from.rawUs) / (first + last));
    // Even when the limit is reached, a ramp gets one step, or there would be a gap in the ranges.
    // A single step plays at the mean of both speeds.
    const int64_t room = std::max<int64_t>(kMostRanges - int64_t(ranges_.size()), 1);
    const int64_t steps = std::clamp<int64_t>(duration / kRampStepUs, 1, room);
    const int64_t stepDuration = duration / steps;
    const float width = 1.0F / static_cast<float>(steps);

    int64_t start = from.rawUs;
    for (int64_t k = 0; k < steps; ++k) {
        // Takes the speed at the middle of the step. In the first of 10 steps from 1 to 2, x is
        // -0.45, s about 0.006 and the speed about 1.006.
        const float x = static_cast<float>(k) * width + width / 2 - 0.5F;
        const float s = std::abs(static_cast<float>(std::sin(x * std::numbers::pi) * 0.5 + 0.5));
        const float speed = s * (last - first) + first;
        // The last step ends exactly at the point and takes up what rounding left over.
        int64_t end = to.rawUs;
        if (k + 1 < steps) {
            end = saturatedInt64(static_cast<float>(stepDuration) * speed +
                                 static_cast<float>(start));
            end = std::clamp(end, start, to.rawUs);  // rounding must leave no range reversed
        }
        ranges_.emplace_back(start, end, speed, nextRealStart());
        start = end;
    }
}

int64_t VariantSpeedCalculator::getRealPtsUs(int64_t raw) const {
    // Finds the first range that ends after the time, so a time on a border belongs to the later
    // range. This relies on ends that never decrease.
    const auto range = std::upper_bound(
        ranges_.begin(), ranges_.end(), raw,
        [](int64_t time, const VariantSpeedDiscreteRange& r) { return time < r.rawEnd; });
    return range == ranges_.end() ? raw : range->getRealPtsUs(raw);
}

int64_t VariantSpeedCalculator::getRawPtsUs(int64_t real) const {
    const auto range = std::upper_bound(
        ranges_.begin(), ranges_.end(), real,
        [](int64_t time, const VariantSpeedDiscreteRange& r) { return time < r.realEnd; });
    return range == ranges_.end() ? real : range->getRawPtsUs(real);
}

int64_t VariantSpeedCalculator::getPointPtsUs(int index) const {
    // These are the points as given, before normalise() joins any.
    return index >= 0 && index < getPointCount() ? givenPoints_[index].rawUs : 0;
}

float VariantSpeedCalculator::getPointSpeed(int index) const {
    if (index < 0 || index >= getPointCount()) return 1.0F;
    const VariantSpeedAdjustPoint& point = givenPoints_[index];
    // The last point's outSpeed was set to 1 for what follows the curve, so its own speed is in
    // inSpeed. For the first point it is the other way round.
    return index + 1 == getPointCount() ? point.inSpeed : point.outSpeed;
}

std::string VariantSpeedCalculator::vectorToPointsStr(const std::vector<int64_t>& rawUs,
                                                      const std::vector<float>& speeds) {
    const size_t count = std::min(rawUs.size(), speeds.size());
    if (count < 2) return "";
    std::string text = "ver=1;unit=ms";
    for (size_t i = 0; i < count; ++i) {
        // Whole milliseconds and thousandths of speed: 2000000 us at 1.5 becomes "2000=1500".
        text += ";" + std::to_string(rawUs[i] / 1000) + "=" +
                std::to_string(saturatedInt64(speeds[i] * 1000));
    }
    return text;
}

void VariantSpeedCalculator::pointsStrToVector(const std::string& curve,
                                               std::vector<int64_t>& rawUs,
                                               std::vector<float>& speeds) {
    rawUs.clear();
    speeds.clear();
    // Times are microseconds until a unit is named, and a unit only applies to the pieces after
    // it. "unit=sec;1.5=2000" gives 1500000 us at speed 2.
    double unit = 1;
    std::istringstream pieces(curve);
    for (std::string piece; std::getline(pieces, piece, ';');) {
        const size_t equals = piece.find('=');
        if (equals == std::string::npos || equals == 0 || equals + 1 == piece.size()) continue;
        const std::string key = piece.substr(0, equals);
        const std::string value = piece.substr(equals + 1);
        if (key == "ver") continue;
        if (key == "unit") {
            // An unknown unit leaves the one before in force.
            unit = value == "ms" ? 1e3 : value == "sec" ? 1e6 : unit;
            continue;
        }
        size_t keyLength = 0, valueLength = 0;
        const auto time = plain::toNumber<double>(key, &keyLength);
        const auto speed = plain::toNumber<double>(value, &valueLength);
        // A piece without a number on both sides is skipped, so the two lists stay equally long.
        if (keyLength == 0 || valueLength == 0) continue;
        rawUs.push_back(saturatedInt64(time * unit));
        speeds.push_back(static_cast<float>(speed / 1000));
    }
}

}  // namespace duzevuzuve
