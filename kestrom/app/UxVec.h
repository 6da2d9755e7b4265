#pragma once

#include <cstddef>
#include <vector>

struct UxVec2 {
    float x = 0, y = 0;
    bool operator==(const UxVec2&) const = default;
};

struct UxVec3 {
    float x = 0, y = 0, z = 0;
    bool operator==(const UxVec3&) const = default;
};

// Also a colour: red, green, blue, alpha from 0 to 1.
struct UxVec4 {
    float x = 0, y = 0, z = 0, w = 0;
    bool operator==(const UxVec4&) const = default;
};

// Three lists of vectors that travel together. A place that a list doesn't have reads as zeros.
class UxVecArray {
public:
    void addVec2(const UxVec2& v) { vec2_.push_back(v); }
    void addVec3(const UxVec3& v) { vec3_.push_back(v); }
    void addVec4(const UxVec4& v) { vec4_.push_back(v); }

    int count2() const { return int(vec2_.size()); }
    int count3() const { return int(vec3_.size()); }
    int count4() const { return int(vec4_.size()); }

    UxVec2 getVec2(int index) const { return get(vec2_, index); }
    UxVec3 getVec3(int index) const { return get(vec3_, index); }
    UxVec4 getVec4(int index) const { return get(vec4_, index); }

private:
    template <class Vec>
    static Vec get(const std::vector<Vec>& list, int index) {
        return index >= 0 && size_t(index) < list.size() ? list[size_t(index)] : Vec{};
    }

    std::vector<UxVec2> vec2_;
    std::vector<UxVec3> vec3_;
    std::vector<UxVec4> vec4_;
};
