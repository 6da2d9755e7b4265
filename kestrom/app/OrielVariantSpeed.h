#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/Export.h"

namespace duzevuzuve {
class VariantSpeedAdjuster;
}

// A speed that changes along a clip: points of the file's time, each with a speed. "Raw" times are
// the file's, "real" ones those of playing. Milliseconds, except where noted.
class KESTROM_API OrielVariantSpeed {
public:
    static std::shared_ptr<OrielVariantSpeed> create();
    ~OrielVariantSpeed();

    // Each replaces the curve. There must be a speed for every point.
    void setPoints(const std::vector<int64_t>& times, const std::vector<float>& speeds);
    void setCPoints(const int64_t* times, const float* speeds, int count);
    // Points given as shares of a range.
    void setRatioPoints(const std::vector<float>& ratios, const std::vector<float>& speeds,
                        int64_t start, int64_t end);
    // The text that clips take, too.
    void setPointsStr(const std::string& curve);
    std::string getPointStr() const;

    int getPointNum() const;
    int64_t getPointPtsMs(int index) const;  // despite its name in microseconds
    float getPointSpeed(int index) const;

    int64_t getRealPtsMs(int64_t raw) const;
    int64_t getRawPtsMs(int64_t real) const;
    int64_t getRealDurationMs(int64_t start, int64_t end) const;
    int64_t getTotalRealDurationMs() const;

    // The part of the curve in a range; null when nothing is left.
    std::shared_ptr<OrielVariantSpeed> trimRangeMs(int64_t start, int64_t end) const;

private:
    explicit OrielVariantSpeed(std::unique_ptr<duzevuzuve::VariantSpeedAdjuster> curve);

    const std::unique_ptr<duzevuzuve::VariantSpeedAdjuster> curve_;
};
