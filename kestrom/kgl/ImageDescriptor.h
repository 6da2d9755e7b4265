#pragma once

#include "kestrom/kgl/Format.h"

namespace KGL {

// Packed pixels in CPU memory to read from.
struct SrcImageDescriptor {
    ImageFormat format = ImageFormat::RGBA;
    DataType dataType = DataType::UInt8;
    const void* data = nullptr;
    std::size_t dataSize = 0;  // bytes
};

// Packed pixels in CPU memory to write to.
struct DstImageDescriptor {
    ImageFormat format = ImageFormat::RGBA;
    DataType dataType = DataType::UInt8;
    void* data = nullptr;
    std::size_t dataSize = 0;  // bytes
};

}  // namespace KGL
