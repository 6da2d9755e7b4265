#pragma once

#include <memory>
#include <vector>

#include "kestrom/graphics/KGLTexture.h"

namespace duzevuzuve {
class KGLGraphic;
}

namespace VAV {

using namespace duzevuzuve;

// A picture that a template file brings along.
struct Texture2D {
    // Numbers in the files.
    enum Format { kAlpha = 0, kSingle = 1, kRGB = 3, kRGBA = 4 };

    // Null for an unknown format, an impossible size or too few bytes; more are cut off.
    static std::shared_ptr<Texture2D> create(int64_t width, int64_t height, int format,
                                             std::vector<uint8_t> pixels);
    static int getBytesPerPixel(int format);  // 0 for an unknown one

    // Null when the driver refuses it.
    std::shared_ptr<KGLTexture> upload(KGLGraphic* graphic) const;

    int width, height;
    Format format;
    std::vector<uint8_t> pixels;  // packed rows
};

}  // namespace VAV
