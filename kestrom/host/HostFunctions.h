#pragma once

#include <cstdint>

#include "kestrom/core/Export.h"

// Small conversions that the host calls by name.
extern "C" {

// Wall-clock milliseconds.
KESTROM_API int64_t get_timestamps();

// Planar 4:2:0 with semi-planar chroma, U first or V first. The buffer has 3 x n bytes and is the
// caller's to free(); null when the picture has more than n luma bytes or no size.
KESTROM_API char* YUV420_to_NV12(const char* src, int n, int width, int height);
KESTROM_API char* YUV420_to_NV21(const char* src, int n, int width, int height);
}
