#pragma once

#include <Eigen/Core>
#include <cstdint>
#include <iterator>
#include <map>
#include <string>
#include <type_traits>
#include <utility>
#include <variant>

namespace duzevuzuve {

// The kinds of value that an effect property can hold.
enum EffectPropType {
    kEpTypeInt,
    kEpTypeFloat,
    kEpTypeVec2,
    kEpTypeVec3,
    kEpTypeVec4,
    kEpTypeString,
};

template <class T>
T zeroValue() {
    if constexpr (std::is_arithmetic_v<T>) {
        return T{};
    } else {
        return T::Zero();
    }
}

// One numeric value of any kind. Read as another kind than its own it answers zero.
class KeyFrameTimeValue {
public:
    KeyFrameTimeValue() = default;
    KeyFrameTimeValue(int64_t v) : value_(v) {}
    KeyFrameTimeValue(double v) : value_(v) {}
    KeyFrameTimeValue(const Eigen::Vector2f& v) : value_(v) {}
    KeyFrameTimeValue(const Eigen::Vector3f& v) : value_(v) {}
    KeyFrameTimeValue(const Eigen::Vector4f& v) : value_(v) {}

    int64_t getIntValue() const { return get<int64_t>(); }
    double getFloatValue() const { return get<double>(); }
    Eigen::Vector2f getVec2Value() const { return get<Eigen::Vector2f>(); }
    Eigen::Vector3f getVec3Value() const { return get<Eigen::Vector3f>(); }
    Eigen::Vector4f getVec4Value() const { return get<Eigen::Vector4f>(); }

    EffectPropType type() const { return static_cast<EffectPropType>(value_.index()); }

    template <class T>
    T get() const {
        auto* v = std::get_if<T>(&value_);
        return v ? *v : zeroValue<T>();
    }

private:
    // In the order of EffectPropType.
    std::variant<int64_t, double, Eigen::Vector2f, Eigen::Vector3f, Eigen::Vector4f> value_;
};

// A base value and key frames over time. Times are microseconds in the owning effect's time; a
// negative time stands for the base value.
template <class T>
class PropKTFValue {
public:
    void setKft(int64_t t, T v) {
        (t < 0 ? base_ : keyFrames_[t]) = std::move(v);
        changed_ = true;
    }

    // The value in force at t, without interpolation: that of the latest key frame up to t.
    const T& getKft(int64_t t) const {
        auto next = t < 0 ? keyFrames_.begin() : keyFrames_.upper_bound(t);
        return next == keyFrames_.begin() ? base_ : std::prev(next)->second;
    }

    // Counts as a change even when there is no key frame at t.
    void removeKft(int64_t t) {
        keyFrames_.erase(t);
        changed_ = true;
    }

    void removeAllKft() {
        keyFrames_.clear();
        changed_ = true;
    }

    // The time of the key frame after t in mode 2, else of the one up to t. Past either end the
    // nearest one answers; -1 without key frames.
    int64_t findKft(int64_t t, int mode) const {
        if (keyFrames_.empty()) return -1;
        auto next = keyFrames_.upper_bound(t);
        if (next == keyFrames_.end()) return std::prev(next)->first;
        return next == keyFrames_.begin() || mode == 2 ? next->first : std::prev(next)->first;
    }

    const std::map<int64_t, T>& keyFrames() const { return keyFrames_; }

    // Whether anything was written since the last call.
    bool takeChanged() { return std::exchange(changed_, false); }

protected:
    T base_{};

private:
    std::map<int64_t, T> keyFrames_;
    bool changed_ = true;
};

// A numeric property. Its first write fixes its kind; a write or read of another kind is logged
// and refused.
class PropValue : public PropKTFValue<KeyFrameTimeValue> {
public:
    // A value first written at a key frame becomes the base value too.
    PropValue(const KeyFrameTimeValue& v, int64_t t) {
        base_ = v;
        if (t >= 0) setKft(t, v);
    }

    EffectPropType type() const { return base_.type(); }

    void setIntValue(int64_t v, int64_t t) { set(v, t); }
    void setFloatValue(double v, int64_t t) { set(v, t); }
    void setVec2Value(const Eigen::Vector2f& v, int64_t t) { set(v, t); }
    void setVec3Value(const Eigen::Vector3f& v, int64_t t) { set(v, t); }
    void setVec4Value(const Eigen::Vector4f& v, int64_t t) { set(v, t); }

    int64_t getIntValue(int64_t t) const { return get<int64_t>(t); }
    double getFloatValue(int64_t t) const { return get<double>(t); }
    Eigen::Vector2f getVec2Value(int64_t t) const { return get<Eigen::Vector2f>(t); }
    Eigen::Vector3f getVec3Value(int64_t t) const { return get<Eigen::Vector3f>(t); }
    Eigen::Vector4f getVec4Value(int64_t t) const { return get<Eigen::Vector4f>(t); }

    void set(const KeyFrameTimeValue& v, int64_t t) {
        if (checkType(v.type())) setKft(t, v);
    }

    template <class T>
    T get(int64_t t) const {
        checkType(KeyFrameTimeValue(zeroValue<T>()).type());
        return getKft(t).template get<T>();
    }

private:
    bool checkType(EffectPropType wanted) const;
};

// A string property. Unlike a number, one first written at a key frame keeps an empty base value.
class PropStrValue : public PropKTFValue<std::string> {
public:
    PropStrValue(std::string s, int64_t t) { setKft(t, std::move(s)); }

    void setString(std::string s, int64_t t) { setKft(t, std::move(s)); }
    std::string getString(int64_t t) const { return getKft(t); }
};

}  // namespace duzevuzuve
