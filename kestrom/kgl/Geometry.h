/*
 * Holds plain value types for sizes, positions, vectors, matrices and colors. They check nothing
 * themselves, so a function that takes them has to test their ranges.
 */
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "kestrom/core/Extent2D.h"

namespace KGL {

template <typename T, std::size_t N>
using Vector = std::array<T, N>;

// Column after column, as shaders expect it.
template <typename T, std::size_t Columns, std::size_t Rows>
using Matrix = std::array<T, Columns * Rows>;

// Only declared: a color with other than four channels doesn't compile until it gets its own
// specialization.
template <typename T, std::size_t N>
struct Color;

template <typename T>
struct Color<T, 4> {
    // Ptr hands these out as an array, so they must stay adjacent and in this order.
    T r{}, g{}, b{}, a{};

    const T* Ptr() const { return &r; }
    bool operator==(const Color&) const = default;
};

struct Extent3D {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t depth = 0;

    bool operator==(const Extent3D&) const = default;
};

struct Offset2D {
    int32_t x = 0;
    int32_t y = 0;

    bool operator==(const Offset2D&) const = default;
};

// Signed, so a negative offset can arrive and be refused, as CopyImageBufferRegion does.
struct Offset3D {
    int32_t x = 0;
    int32_t y = 0;
    int32_t z = 0;

    bool operator==(const Offset3D&) const = default;
};

// In pixels from the bottom left corner of the target.
struct Viewport {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
    float minDepth = 0;
    float maxDepth = 1;
};

struct Scissor {
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
};

}  // namespace KGL
