#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kestrom/media/speed/VariantSpeedCalculator.h"

namespace duzevuzuve {

// A speed curve as an app edits it, in milliseconds where the name says so.
class VariantSpeedAdjuster {
public:
    VariantSpeedAdjuster() = default;
    VariantSpeedAdjuster(std::vector<int64_t> rawUs, std::vector<float> speeds);

    void setPoints(const std::vector<int64_t>& rawMs, const std::vector<float>& speeds);
    // Points given as shares of a range.
    void setRatioPoints(const std::vector<float>& ratios, const std::vector<float>& speeds,
                        int64_t startMs, int64_t endMs);
    void setPointsStr(const std::string& curve);
    std::string getPointsStr() const;

    int getPointNum() const { return static_cast<int>(rawUs_.size()); }
    int64_t getPointPtsMs(int index) const;  // despite its name in microseconds
    float getPointSpeed(int index) const;

    int64_t getRealPtsUs(int64_t raw) const { return calculator_.getRealPtsUs(raw); }
    int64_t getRawPtsUs(int64_t real) const { return calculator_.getRawPtsUs(real); }
    int64_t getRealPtsMs(int64_t ms) const { return getRealPtsUs(ms * 1000) / 1000; }
    int64_t getRawPtsMs(int64_t ms) const { return getRawPtsUs(ms * 1000) / 1000; }
    int64_t getRealDurationMs(int64_t startMs, int64_t endMs) const;
    int64_t getTotalRealDurationMs() const;

    // The part of the curve between two times of the media, so that it plays as it did in the
    // whole. Null when nothing is left.
    std::unique_ptr<VariantSpeedAdjuster> trimRange(int64_t startMs, int64_t endMs) const;

private:
    double speedAtCut(int64_t cut, int64_t neighbour, double neighbourSpeed) const;
    std::optional<double> speedOfPoint(int64_t time, size_t behind) const;
    double speedBefore(size_t point, int64_t time) const;

    std::vector<int64_t> rawUs_;
    std::vector<float> speeds_;
    VariantSpeedCalculator calculator_;
};

}  // namespace duzevuzuve
