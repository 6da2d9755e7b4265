#pragma once

#include "lumbrey/records/Export.h"
#include "lumbrey/records/Values.h"
#include "platform/ImageDrawing.h"

// Pictures of another size, brought upright. The orientation says how a camera was held; its
// numbers are those of the host's photos.
struct LUMBREY_API UIImageResizeHelper {
    enum Orientation {
        kUp,
        kDown,
        kLeft,
        kRight,
        kUpMirrored,
        kDownMirrored,
        kLeftMirrored,
        kRightMirrored
    };

    static platform::Image resizedImage(lumbrey::Size size, bool smooth,
                                        const platform::Image& image, Orientation orientation);
    // On a canvas of that size, y upwards.
    static platform::AffineTransform transformForOrientation(lumbrey::Size size,
                                                             Orientation orientation);
    // Draws the picture as large as the canvas or, transposed, with its sides exchanged, and then
    // applies the transform.
    static platform::Image resizedImage(lumbrey::Size size,
                                        const platform::AffineTransform& transform,
                                        bool drawTransposed, bool smooth,
                                        const platform::Image& image);
    static platform::Image scaleToSize(const platform::Image& image, lumbrey::Size size);
};
