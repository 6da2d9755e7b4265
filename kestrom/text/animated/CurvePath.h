#pragma once

#include <cmath>

namespace duzevuzuve {

// Bends the lines of a text into waves.
struct CurvePath {
    float amplitude = 0;  // pixels; 0 leaves them straight
    float frequency = 1;  // waves along a line

    struct Transform {
        float offsetY;  // down
        float angle;    // degrees
    };
    // For the middle of a letter, 0 to 1 along a line of that many pixels.
    Transform calculateCurveTransform(float x, float width) const {
        const float phase = 2 * M_PI * frequency * x;
        const float slope = std::cos(phase) * amplitude * frequency * 2 * M_PI / width;
        return {amplitude * std::sin(phase), float(std::atan(slope) * 180 / M_PI)};
    }

    bool operator==(const CurvePath&) const = default;
};

}  // namespace duzevuzuve
