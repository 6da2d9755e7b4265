#pragma once

#include <cstdint>
#include <span>

#include "platform/ImageFile.h"

namespace platform {

using Bytes = std::span<const uint8_t>;

enum class ImageFormat { unknown, jpeg, png, webp, heic };
ImageFormat imageFormatOf(Bytes file);

// How the file says its picture is to be turned and mirrored; the size stays empty.
ImageInfo readOrientation(ImageFormat format, Bytes file);

}  // namespace platform
