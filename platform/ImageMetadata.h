#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/ImageFile.h"

namespace platform {

using Bytes = std::span<const uint8_t>;

enum class ImageFormat { unknown, jpeg, png, webp, heic, bmp };
ImageFormat imageFormatOf(Bytes file);

// How the file says its picture is to be turned and mirrored; the size stays empty.
ImageInfo readOrientation(ImageFormat format, Bytes file);
// The same from the end of a file, where some programs note it behind the picture.
ImageInfo readOrientationBehind(ImageFormat format, Bytes end);

// The ICC profile of the picture's colours; empty where the file has none.
std::vector<uint8_t> readColorProfile(ImageFormat format, Bytes file);

}  // namespace platform
