/*
 * Holds the arithmetic behind the key-frame mappers: the weight between two times, the conversions
 * and blends of rotations, and the named tracks. Both the linear and the spherical blend take
 * their weight from calculateWeight().
 */
#include "kestrom/effects/KeyFrameMapper.h"

#include <Eigen/Geometry>
#include <numbers>

namespace duzevuzuve {

using Eigen::Vector4f;

// Unsigned distances can't overflow, however far apart the times are. The span is at least the
// elapsed time and at least 1, so the result stays within 1 and nothing divides by zero: from 1000
// to 3000, 1500 gives 500 / 2000 = 0.25 and 5000 gives 1. Distances have no sign, so t must not
// lie before t0.
float calculateWeight(int64_t t0, int64_t t1, int64_t t) {
    auto distance = [](int64_t a, int64_t b) {
        return a > b ? uint64_t(a) - uint64_t(b) : uint64_t(b) - uint64_t(a);
    };
    uint64_t elapsed = distance(t, t0);
    uint64_t span = std::max({elapsed, distance(t1, t0), uint64_t(1)});
    return static_cast<float>(double(elapsed) / double(span));
}

Vector4f QuaternionKeyFrameMapper::angleAixesToQuan(const Vector4f& a) {
    float half = static_cast<float>(a[0] * std::numbers::pi / 180) * 0.5f;
    Vector4f q;
    // The axis must have length 1: 90 degrees about (0, 0, 1) give (0, 0, 0.707, 0.707).
    q << a.tail<3>() * std::sin(half), std::cos(half);
    return q;
}

Vector4f QuaternionKeyFrameMapper::quanToAngleAixes(const Vector4f& q) {
    Eigen::AngleAxisf turn{Eigen::Quaternionf(q)};
    Vector4f a;
    a << static_cast<float>(turn.angle() * 180 / std::numbers::pi), turn.axis();
    return a;
}

Vector4f QuaternionKeyFrameMapper::quaternionNLerp(int64_t t0, const Vector4f& a, int64_t t1,
                                                   const Vector4f& b, int64_t t) {
    // A straight blend of two unit quaternions is shorter than 1, so it is stretched back to a
    // rotation.
    return linearInterp(t0, a, t1, b, t).normalized();
}

Vector4f QuaternionKeyFrameMapper::quaternionSLerp(int64_t t0, const Vector4f& a, int64_t t1,
                                                   const Vector4f& b, int64_t t) {
    return Eigen::Quaternionf(a).slerp(calculateWeight(t0, t1, t), Eigen::Quaternionf(b)).coeffs();
}

void KeyFrameCalculator::addKeyFrame(const std::string& name, int64_t t, const Vector4f& v) {
    auto [it, added] = mappers_.try_emplace(name);
    if (added) it->second.setValue(-1, v);
    it->second.setValue(t, v);
}

bool KeyFrameCalculator::getTimeValue(const std::string& name, int64_t t, Vector4f& out) const {
    auto it = mappers_.find(name);
    if (it == mappers_.end()) return false;
    // Blends the four floats one by one, without normalising the result.
    out = it->second.linear(t);
    return true;
}

}  // namespace duzevuzuve
