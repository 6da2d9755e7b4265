#pragma once

#include <memory>

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// A thumbnail in the colours of a screen, as the preview shows them: RGB24 or RGBA. Null for what
// isn't planar YUV or NV12.
std::shared_ptr<AVFrame> convertToRgb(const AVFrame& thumb, AVPixelFormat format);

}  // namespace duzevuzuve
