#pragma once

#include <string>

#include "kestrom/core/Extent2D.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/VideoOrientation.h"

// How a picture becomes a thumbnail of a wanted size: its middle in the thumbnail's shape, made
// smaller, never larger. Sizes are those of stored pictures but for `wanted`, which is upright.
namespace duzevuzuve {

using KGL::Extent2D;

Extent2D getThumbCropSize(Extent2D picture, VideoOrientation orientation, Extent2D wanted);
Extent2D getThumbFinalSize(Extent2D crop, VideoOrientation orientation, Extent2D wanted);
// The size in which the whole picture just covers the wanted one.
Extent2D getThumbAdjustSize(Extent2D picture, VideoOrientation orientation, Extent2D wanted);

// All of it as a filter; the result is upright, and RGBA or YUV that an encoder takes.
std::string getThumbFilterString(const AVFrame* frame, VideoOrientation orientation,
                                 Extent2D wanted, bool rgba);

}  // namespace duzevuzuve
