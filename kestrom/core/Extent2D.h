#pragma once

#include <cstdint>

namespace KGL {

// A size in pixels.
struct Extent2D {
    uint32_t width = 0;
    uint32_t height = 0;

    bool operator==(const Extent2D&) const = default;
};

}  // namespace KGL
