/*
 * Describes pixel layouts in two ways. Format names a whole layout in one value, while ImageFormat
 * and DataType split it into channel order and channel type, the pair by which images in CPU
 * memory are described. GetFormatAttribs leads from the first to the second, and the queries are
 * overloaded so that either form can be asked.
 */
#pragma once

#include <cstddef>
#include <cstdint>

namespace KGL {

// The type of one channel of a pixel in memory.
enum class DataType : uint32_t {
    // Int8 to Float64 are also row numbers: accessFor in ImageConversion.cpp counts from Int8 into
    // its table. A type added or moved here needs the same change there.
    Undefined,
    Int8,
    UInt8,
    Int16,
    UInt16,
    Int32,
    UInt32,
    Float16,
    Float32,
    Float64,
};

// The order of a pixel's channels in memory, or a block-compressed layout.
enum class ImageFormat : uint32_t {
    // Alpha to ABGR index the channel names in channelsOf in ImageConversion.cpp, so the two
    // orders must agree. The formats after ABGR have no entry there.
    Alpha,
    Luminance,
    R,
    RG,
    RGB,
    BGR,
    RGBA,
    BGRA,
    ARGB,
    ABGR,
    Depth,
    DepthStencil,
    BC1,
    BC2,
    BC3,
    BC4,
    BC5,
    ASTC4x4,
    ASTC5x5,
    ASTC6x6,
    ASTC8x8,
    ASTC10x10,
    ASTC12x12,
    ETC2RGB8,
    ETC2RGBA8,
};

// The pixel layout of textures, targets, vertex attributes and indices.
enum class Format : uint32_t {
    Undefined,
    A8UNorm,
    L8UNorm,
    R8UNorm,
    R8SNorm,
    R8UInt,
    R8SInt,
    R16UNorm,
    R16SNorm,
    R16UInt,
    R16SInt,
    R16Float,
    R32UInt,
    R32SInt,
    R32Float,
    R64Float,
    RG8UNorm,
    RG8SNorm,
    RG8UInt,
    RG8SInt,
    RG16UNorm,
    RG16SNorm,
    RG16UInt,
    RG16SInt,
    RG16Float,
    RG32UInt,
    RG32SInt,
    RG32Float,
    RG64Float,
    RGB8UNorm,
    RGB8UNorm_sRGB,
    RGB8SNorm,
    RGB8UInt,
    RGB8SInt,
    RGB16UNorm,
    RGB16SNorm,
    RGB16UInt,
    RGB16SInt,
    RGB16Float,
    RGB32UInt,
    RGB32SInt,
    RGB32Float,
    RGB64Float,
    RGBA8UNorm,
    RGBA8UNorm_sRGB,
    RGBA8SNorm,
    RGBA8UInt,
    RGBA8SInt,
    RGBA16UNorm,
    RGBA16SNorm,
    RGBA16UInt,
    RGBA16SInt,
    RGBA16Float,
    RGBA32UInt,
    RGBA32SInt,
    RGBA32Float,
    RGBA64Float,
    BGRA8UNorm,
    BGRA8UNorm_sRGB,
    BGRA8SNorm,
    BGRA8UInt,
    BGRA8SInt,
    RGB10A2UNorm,
    RGB10A2UInt,
    RG11B10Float,
    RGB9E5Float,
    D16UNorm,
    D24UNormS8UInt,
    D32Float,
    D32FloatS8X24UInt,
    BC1UNorm,
    BC1UNorm_sRGB,
    BC2UNorm,
    BC2UNorm_sRGB,
    BC3UNorm,
    BC3UNorm_sRGB,
    BC4UNorm,
    BC4SNorm,
    BC5UNorm,
    BC5SNorm,
    ASTC4x4,
    ASTC5x5,
    ASTC6x6,
    ASTC8x8,
    ASTC10x10,
    ASTC12x12,
    ETC2RGB8,
    ETC2RGBA8,
};

// Single bits, so that one flags value can hold several of them.
struct FormatFlags {
    enum : uint32_t {
        HasDepth = 0x1,
        HasStencil = 0x2,
        IsColorSpace_sRGB = 0x4,
        IsCompressed = 0x8,
        IsNormalized = 0x10,
        IsInteger = 0x20,
        IsPacked = 0x80,
        SupportsVertex = 0x8000,
    };
};

// For compressed formats bitSize covers blockWidth x blockHeight texels together: a BC1 block is
// 64 bits for 4 x 4, which is 4 bits per texel.
struct FormatAttributes {
    uint16_t bitSize;  // of one pixel, or of one compressed block
    uint8_t blockWidth;
    uint8_t blockHeight;
    uint8_t components;
    ImageFormat format;
    DataType dataType;
    uint32_t flags;
};

const FormatAttributes& GetFormatAttribs(Format format);

bool IsCompressedFormat(Format format);
bool IsDepthStencilFormat(Format format);  // has either part
bool IsDepthFormat(Format format);
bool IsStencilFormat(Format format);
bool IsNormalizedFormat(Format format);
bool IsIntegralFormat(Format format);
bool IsFloatFormat(Format format);
// Bytes; 0 when the texels don't fill whole blocks.
std::size_t GetMemoryFootprint(Format format, std::size_t numTexels);

bool IsCompressedFormat(ImageFormat format);
bool IsDepthStencilFormat(ImageFormat format);
// Image conversion takes 0 as the sign of a compressed format.
uint32_t ImageFormatSize(ImageFormat format);  // channels
std::size_t GetMemoryFootprint(ImageFormat format, DataType dataType, std::size_t numPixels);

uint32_t DataTypeSize(DataType dataType);  // bytes
bool IsIntDataType(DataType dataType);
bool IsUIntDataType(DataType dataType);
bool IsFloatDataType(DataType dataType);

}  // namespace KGL
