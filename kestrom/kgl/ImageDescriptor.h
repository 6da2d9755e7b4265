#pragma once

#include "kestrom/kgl/Format.h"

namespace KGL {

// Pixels in CPU memory to read from.
struct SrcImageDescriptor {
    ImageFormat format = ImageFormat::RGBA;
    DataType dataType = DataType::UInt8;
    const void* data = nullptr;
    std::size_t dataSize = 0;  // bytes
    uint32_t rowLength = 0;    // pixels from one row to the next; 0: the rows are packed
};

// Packed pixels in CPU memory to write to.
struct DstImageDescriptor {
    ImageFormat format = ImageFormat::RGBA;
    DataType dataType = DataType::UInt8;
    void* data = nullptr;
    std::size_t dataSize = 0;  // bytes
};

}  // namespace KGL
