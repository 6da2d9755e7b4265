#pragma once

#include <cstdint>

#include "kestrom/core/Extent2D.h"
#include "kestrom/core/VideoOrientation.h"

// Arithmetic for picture sizes.
namespace duzevuzuve {

using KGL::Extent2D;

// Scales to a budget of pixels; the limiting form leaves smaller pictures alone. Sides become
// multiples of 4.
Extent2D adjustPixels(Extent2D size, int64_t maxPixels);
Extent2D adjustPixels(Extent2D size, Extent2D budget);
Extent2D limitPixels(Extent2D size, int64_t maxPixels);
Extent2D limitPixels(Extent2D size, Extent2D budget);

// Shrinks a picture whose longer side is above the limit, or enlarges one whose shorter side is
// below it. Sides become multiples of 4 either way.
Extent2D limitMaxSize(Extent2D size, int limit);
Extent2D limitMinSize(Extent2D size, int limit);

// Width / height as displayed; 1 when a side is 0.
float getSizeRatio(Extent2D size, int degrees);
float getSizeRatio(Extent2D size, VideoOrientation orientation);

constexpr bool mirrorXor(bool a, bool b) {
    return a != b;
}

// The common video side within 15 pixels, or the value itself.
int standardizingSize(int side);
// Fits a picture into a frame, which is turned for a picture that stands where it lies. Smaller
// pictures stay as they are, others get even sides.
Extent2D shrinkInto(Extent2D size, Extent2D frame);
// The same for pictures with more pixels than the largest size.
Extent2D zoomResolution(Extent2D size, Extent2D largest, bool standardize);

}  // namespace duzevuzuve
