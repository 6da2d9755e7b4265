#pragma once

#include <Eigen/Core>
#include <algorithm>
#include <cstdint>
#include <iterator>
#include <map>
#include <string>

#include "kestrom/effects/PropValue.h"

namespace duzevuzuve {

// How far t lies between t0 and t1, from 0 to 1.
float calculateWeight(int64_t t0, int64_t t1, int64_t t);

// The key frames of one property as the render thread interpolates them. An effect refills it when
// the property changed, so that drawing never touches the property itself.
template <class T>
class KeyFrameMapper {
public:
    // A negative t sets the base value, which counts only while there are no key frames.
    void setValue(int64_t t, const T& v) { (t < 0 ? base_ : keyFrames_[t]) = v; }

    void clearKeyFrames() { keyFrames_.clear(); }
    bool hasKeyFrames() const { return !keyFrames_.empty(); }
    const std::map<int64_t, T>& keyFrames() const { return keyFrames_; }

    // The value at t: interp between two key frames, the nearest one's before the first and after
    // the last.
    template <class Interp>
    T internalInterp(int64_t t, Interp interp) const {
        if (keyFrames_.empty()) return base_;
        auto next = keyFrames_.upper_bound(t);
        if (next == keyFrames_.begin()) return next->second;
        auto prev = std::prev(next);
        if (next == keyFrames_.end()) return prev->second;
        return interp(prev->first, prev->second, next->first, next->second, t);
    }

    T linear(int64_t t) const { return internalInterp(t, linearInterp); }
    const T& base() const { return base_; }

    static T linearInterp(int64_t t0, const T& a, int64_t t1, const T& b, int64_t t) {
        float w = calculateWeight(t0, t1, t);
        return a * (1 - w) + b * w;
    }

private:
    T base_ = zeroValue<T>();
    std::map<int64_t, T> keyFrames_;
};

// Copies a property of the matching kind into its mapper; a float mapper takes a double property.
template <class T>
void propValueToKeyFrameMapper(const PropValue& p, KeyFrameMapper<T>& m) {
    using Stored = std::conditional_t<std::is_same_v<T, float>, double, T>;
    m.clearKeyFrames();
    m.setValue(-1, static_cast<T>(p.get<Stored>(-1)));
    for (auto& [t, v] : p.keyFrames()) m.setValue(t, static_cast<T>(v.template get<Stored>()));
}

// Rotations over time, held as quaternions (x, y, z, w).
class QuaternionKeyFrameMapper : public KeyFrameMapper<Eigen::Vector4f> {
public:
    // (angle in degrees, axis x, y, z) to a quaternion and back.
    static Eigen::Vector4f angleAixesToQuan(const Eigen::Vector4f& a);
    static Eigen::Vector4f quanToAngleAixes(const Eigen::Vector4f& q);

    static Eigen::Vector4f quaternionNLerp(int64_t t0, const Eigen::Vector4f& a, int64_t t1,
                                           const Eigen::Vector4f& b, int64_t t);
    static Eigen::Vector4f quaternionSLerp(int64_t t0, const Eigen::Vector4f& a, int64_t t1,
                                           const Eigen::Vector4f& b, int64_t t);
};

// Named key-frame tracks of four floats.
class KeyFrameCalculator {
public:
    // The first value added under a name becomes its base value too.
    void addKeyFrame(const std::string& name, int64_t t, const Eigen::Vector4f& v);
    bool getTimeValue(const std::string& name, int64_t t, Eigen::Vector4f& out) const;
    void clear(const std::string& name) { mappers_.erase(name); }
    void clearAll() { mappers_.clear(); }

private:
    std::map<std::string, QuaternionKeyFrameMapper> mappers_;
};

}  // namespace duzevuzuve
