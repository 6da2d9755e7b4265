#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace duzevuzuve {

// A point of a speed curve: where it lies in the media, and the speeds arriving at and leaving it.
struct VariantSpeedAdjustPoint {
    VariantSpeedAdjustPoint(int64_t rawUs, float speed)
        : VariantSpeedAdjustPoint(rawUs, speed, speed) {}
    VariantSpeedAdjustPoint(int64_t rawUs, float inSpeed, float outSpeed)
        : rawUs(rawUs), inSpeed(inSpeed), outSpeed(outSpeed) {}

    int64_t rawUs;
    float inSpeed;
    float outSpeed;
};

// A stretch of constant speed. Both ends of the last one are open.
struct VariantSpeedDiscreteRange {
    VariantSpeedDiscreteRange(int64_t rawStart, int64_t rawEnd, float speed, int64_t realStart);

    int64_t getRealPtsUs(int64_t raw) const;
    int64_t getRawPtsUs(int64_t real) const;

    int64_t rawStart;
    int64_t rawEnd;
    float speed;
    int64_t realStart;
    int64_t realEnd;
};

// Maps between the time of a media file (raw) and the time it takes to play along a speed curve
// (real). Between points of different speed it eases along an S, in steps of constant speed.
//
// The arithmetic is single precision on purpose, in exactly these operations: sound, pictures and
// the app's questions must all get the same answer.
class VariantSpeedCalculator {
public:
    VariantSpeedCalculator() { setAdjustPoints(std::vector<VariantSpeedAdjustPoint>()); }
    explicit VariantSpeedCalculator(const std::string& curve) { setAdjustPoints(curve); }
    virtual ~VariantSpeedCalculator() = default;

    // An unusable curve leaves the speed at 1.
    void setAdjustPoints(const std::vector<VariantSpeedAdjustPoint>& points);
    void setAdjustPoints(const std::vector<int64_t>& rawUs, const std::vector<float>& speeds);
    void setAdjustPoints(const std::string& curve);

    int64_t getRealPtsUs(int64_t raw) const;
    int64_t getRawPtsUs(int64_t real) const;

    // The points as they were given.
    int getPointCount() const { return static_cast<int>(givenPoints_.size()); }
    int64_t getPointPtsUs(int index) const;
    float getPointSpeed(int index) const;

    // Curves travel as text, "ver=1;unit=ms;0=1000;2000=500": a time, and a speed in thousandths.
    static std::string vectorToPointsStr(const std::vector<int64_t>& rawUs,
                                         const std::vector<float>& speeds);
    static void pointsStrToVector(const std::string& curve, std::vector<int64_t>& rawUs,
                                  std::vector<float>& speeds);

protected:
    // After every change of the curve, but not from the constructor.
    virtual void onSetAdjustPoints() {}

    const std::vector<VariantSpeedDiscreteRange>& ranges() const { return ranges_; }

private:
    static bool areUsable(const std::vector<VariantSpeedAdjustPoint>& points);
    std::vector<VariantSpeedAdjustPoint> normalise() const;
    void buildRanges();
    void addRamp(const VariantSpeedAdjustPoint& from, const VariantSpeedAdjustPoint& to);
    int64_t nextRealStart() const;

    std::vector<VariantSpeedAdjustPoint> givenPoints_;
    std::vector<VariantSpeedDiscreteRange> ranges_;  // never empty; without gaps on either axis
};

}  // namespace duzevuzuve
