#pragma once

#include <vector>

#include "kestrom/text/animated/TextData.h"

namespace duzevuzuve {

// How one letter differs from its place in the line.
struct AnimaValue {
    float offsetX = 0, offsetY = 0;  // whole pixels to the right and down
    float scale = 1;
    float rotation = 0;  // degrees
    float opacity = 1;
    float extraSpacing = 0;  // pixels after the letter

    // Takes what another unit does to the same letter on top.
    void add(const AnimaValue& other);
};

// For each of the text's letters in order. Empty when nothing moves them.
std::vector<AnimaValue> calculateAnima(const std::vector<AnimationUtilities>& units, int time,
                                       int letters);

}  // namespace duzevuzuve
