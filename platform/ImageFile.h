#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/Export.h"

// Still pictures in files: JPEG, PNG, WebP and HEIC are read, JPEG and PNG written.
namespace platform {

// Pictures stay as they are stored; these steps bring them upright.
struct ImageInfo {
    int width = 0;
    int height = 0;
    int quarterTurns = 0;   // clockwise, first
    bool mirrored = false;  // left to right, then
};

// R, G, B, A in bytes, the colours those of sRGB and multiplied by alpha, the top row first.
struct Image {
    int width = 0;
    int height = 0;
    std::vector<uint8_t> rgba;
};

// Pixels like those of an Image that lie somewhere else.
struct ImageView {
    ImageView(const Image& image)
        : rgba(image.rgba.data()),
          width(image.width),
          height(image.height),
          bytesPerRow(ptrdiff_t(image.width) * 4) {}
    ImageView(const uint8_t* topRow, int width, int height, ptrdiff_t bytesPerRow)
        : rgba(topRow), width(width), height(height), bytesPerRow(bytesPerRow) {}

    const uint8_t* rgba;
    int width;
    int height;
    ptrdiff_t bytesPerRow;  // negative where the bottom row comes first
};

// Nothing for files that can't be read or hold no picture.
PLATFORM_API std::optional<ImageInfo> readImageInfo(const std::string& path);

// A reduced picture has at least 1/reduction of the sides and takes less time and memory, where
// its format allows it.
PLATFORM_API std::optional<Image> readImage(const std::string& path, int reduction = 1);

// An existing file is replaced only once the new one is complete.
PLATFORM_API bool writeJpeg(const std::string& path, const ImageView& image, float quality = 0.8f);
PLATFORM_API bool writePng(const std::string& path, const ImageView& image);

}  // namespace platform
