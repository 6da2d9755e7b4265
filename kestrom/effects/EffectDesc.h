#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "kestrom/effects/PropValue.h"

namespace duzevuzuve {

// One declared property. The range informs users; writes are not held to it.
struct EffectPropDesc {
    std::string name;
    EffectPropType type;
    KeyFrameTimeValue defValue;  // of a number or vector
    std::string defString;       // of a string
    KeyFrameTimeValue min, max;  // of an integer or float
};

// What an effect class declares about itself: its type name and its properties with the defaults
// that answer until a property is written.
struct EffectDesc {
    std::string name;
    std::vector<EffectPropDesc> props;

    template <std::integral T>
    void addProp(const char* prop, T def, std::type_identity_t<T> min,
                 std::type_identity_t<T> max) {
        props.push_back({prop, kEpTypeInt, int64_t(def), {}, int64_t(min), int64_t(max)});
    }
    template <std::floating_point T>
    void addProp(const char* prop, T def, std::type_identity_t<T> min,
                 std::type_identity_t<T> max) {
        props.push_back({prop, kEpTypeFloat, double(def), {}, double(min), double(max)});
    }
    void addProp(const char* prop, const Eigen::Vector2f& def) {
        props.push_back({prop, kEpTypeVec2, def, {}, {}, {}});
    }
    void addProp(const char* prop, const Eigen::Vector3f& def) {
        props.push_back({prop, kEpTypeVec3, def, {}, {}, {}});
    }
    void addProp(const char* prop, const Eigen::Vector4f& def) {
        props.push_back({prop, kEpTypeVec4, def, {}, {}, {}});
    }
    void addProp(const char* prop, std::string def) {
        props.push_back({prop, kEpTypeString, {}, std::move(def), {}, {}});
    }

    // The default of a numeric property; zero when it isn't declared.
    template <class T>
    T getDefault(std::string_view prop) const {
        auto* p = find(prop);
        return p ? p->defValue.get<T>() : zeroValue<T>();
    }
    std::string getDefaultString(std::string_view prop) const {
        auto* p = find(prop);
        return p ? p->defString : std::string();
    }

private:
    const EffectPropDesc* find(std::string_view prop) const {
        for (auto& p : props) {
            if (p.name == prop) return &p;
        }
        return nullptr;
    }
};

}  // namespace duzevuzuve
