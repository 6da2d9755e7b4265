#pragma once

#include <cstdint>

#include "kestrom/core/Extent2D.h"

// Frame sizes and bit rates of an export whose user made only rough choices.
namespace duzevuzuve {

// Names the short side of the picture. Other values count as 720p.
enum ResolutionMode : int32_t {
    kResolution360 = 0,
    kResolution480 = 1,
    kResolution720 = 2,
    kResolution1080 = 3,
    kResolution1440 = 4,
    kResolution2160 = 5,
};

enum BitRateMode : int32_t { kBitRateLow = 0, kBitRateMiddle = 1, kBitRateHigh = 2 };

KGL::Extent2D getExportSize(float aspect, ResolutionMode mode, bool gif);
KGL::Extent2D checkExportSizeBySystemMemory(KGL::Extent2D size);

// All in bit/s.
int64_t getHwDefaultExportBitrate(ResolutionMode mode, BitRateMode brMode, int fps);
int64_t getSwDefaultExportBitrate(KGL::Extent2D size, int fps);
int64_t getCompressSwBitrate(KGL::Extent2D size, int fps);

}  // namespace duzevuzuve
