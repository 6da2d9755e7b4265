#pragma once

#include "platform/Export.h"
#include "platform/ImageFile.h"

namespace platform {

// x' = a x + c y + tx and y' = b x + d y + ty.
struct PLATFORM_API AffineTransform {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    // These happen before what the transform does already.
    AffineTransform& translate(double x, double y);
    AffineTransform& rotate(double radians);
    AffineTransform& scale(double x, double y);
};

// A transparent picture of that size with the image on it, moved from its own pixels to the new
// ones, y downwards. Empty for a size that isn't one.
PLATFORM_API Image drawImage(const Image& image, const AffineTransform& placement, int width,
                             int height, bool smooth = true);

}  // namespace platform
