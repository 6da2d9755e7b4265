#pragma once

#include <cstdint>
#include <vector>

#include "kestrom/core/SharedWork.h"
#include "kestrom/core/UxImage.h"
#include "kestrom/core/VideoOrientation.h"
#include "kestrom/graphics/KGLTexture.h"

namespace duzevuzuve {

// An even number of rows that the processor's cache holds in RGBA.
constexpr int kRowsInCache = 32;

// Turns a decoded picture into RGBA without drawing. Where the driver draws with the CPU anyway,
// this is several times faster than a MediaTexture. One serves all pictures of a render thread.
class CpuPictureConverter {
public:
    static bool canConvert(const Oriel::UxAVFrameImage& image);
    // BT.601 in limited range, as exports are.
    static bool isBt601Video(const Oriel::UxAVFrameImage& image);
    // Fills the texture with the upright picture, scaled where needed. False for what only a
    // MediaTexture can show: the texture is as it was.
    bool convert(const Oriel::UxAVFrameImage& image, VideoOrientation orientation,
                 KGLTexture& texture);

private:
    SharedWork threads_{3};
    std::vector<uint8_t> turned_, scaled_;  // planar YUV
    std::vector<uint8_t> rgba_;             // of a few rows, the lowest first
};

}  // namespace duzevuzuve
