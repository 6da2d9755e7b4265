#pragma once

#include <array>

#include "kestrom/app/UxVec.h"
#include "kestrom/core/Export.h"
#include "platform/ImageFile.h"

struct KESTROM_API UxOpenCVTools {
    // The corners of the box around all shapes on a black ground, in pixels: clockwise from the top
    // left one. Of a black picture, the left and top sides are the largest float, the others 0.
    static std::array<UxVec2, 4> getContoursRect(const platform::Image& image);
};
