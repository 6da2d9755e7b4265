/*
 * Answers questions about pixel formats from one constant table. GetFormatAttribs() uses a Format
 * as the index into it, and the tests on a Format look at the flags or the data type of that
 * entry; two of them also compare positions in the enum, so its order counts. The functions on
 * ImageFormat and DataType use short size lists and ranges of their own instead. Memory sizes come
 * from bits per block for a Format, and from channels times bytes for an ImageFormat.
 */
#include "kestrom/kgl/Format.h"

#include <iterator>

namespace KGL {

namespace {

using enum ImageFormat;
using enum DataType;

constexpr uint32_t kInt = FormatFlags::IsInteger;
// Normalized values are stored as integers, so both bits are set: asking for IsInteger alone finds
// R8UNorm as well as R8UInt.
constexpr uint32_t kNorm = FormatFlags::IsNormalized | FormatFlags::IsInteger;
constexpr uint32_t kSRGB = FormatFlags::IsColorSpace_sRGB;
constexpr uint32_t kDepth = FormatFlags::HasDepth;
constexpr uint32_t kStencil = FormatFlags::HasStencil;
constexpr uint32_t kBlocks = FormatFlags::IsCompressed;
// Entries with this flag have the data type Undefined, since no single type describes their
// components; their size has to come from bitSize.
constexpr uint32_t kPacked = FormatFlags::IsPacked;
// The entries from R8UNorm to RGBA64Float have it; the A8, L8, BGRA, packed, depth and block
// formats don't.
constexpr uint32_t kVertex = FormatFlags::SupportsVertex;

// In the order of Format.
constexpr FormatAttributes kFormats[] = {
    {0, 0, 0, 0, Alpha, Undefined, 0},                               // Undefined
    {8, 1, 1, 1, Alpha, UInt8, kNorm},                               // A8UNorm
    {8, 1, 1, 1, Luminance, UInt8, kNorm},                           // L8UNorm
    {8, 1, 1, 1, R, UInt8, kNorm | kVertex},                         // R8UNorm
    {8, 1, 1, 1, R, Int8, kNorm | kVertex},                          // R8SNorm
    {8, 1, 1, 1, R, UInt8, kInt | kVertex},                          // R8UInt
    {8, 1, 1, 1, R, Int8, kInt | kVertex},                           // R8SInt
    {16, 1, 1, 1, R, UInt16, kNorm | kVertex},                       // R16UNorm
    {16, 1, 1, 1, R, Int16, kNorm | kVertex},                        // R16SNorm
    {16, 1, 1, 1, R, UInt16, kInt | kVertex},                        // R16UInt
    {16, 1, 1, 1, R, Int16, kInt | kVertex},                         // R16SInt
    {16, 1, 1, 1, R, Float16, kVertex},                              // R16Float
    {32, 1, 1, 1, R, UInt32, kInt | kVertex},                        // R32UInt
    {32, 1, 1, 1, R, Int32, kInt | kVertex},                         // R32SInt
    {32, 1, 1, 1, R, Float32, kVertex},                              // R32Float
    {64, 1, 1, 1, R, Float64, kVertex},                              // R64Float
    {16, 1, 1, 2, RG, UInt8, kNorm | kVertex},                       // RG8UNorm
    {16, 1, 1, 2, RG, Int8, kNorm | kVertex},                        // RG8SNorm
    {16, 1, 1, 2, RG, UInt8, kInt | kVertex},                        // RG8UInt
    {16, 1, 1, 2, RG, Int8, kInt | kVertex},                         // RG8SInt
    {32, 1, 1, 2, RG, UInt16, kNorm | kVertex},                      // RG16UNorm
    {32, 1, 1, 2, RG, Int16, kNorm | kVertex},                       // RG16SNorm
    {32, 1, 1, 2, RG, UInt16, kInt | kVertex},                       // RG16UInt
    {32, 1, 1, 2, RG, Int16, kInt | kVertex},                        // RG16SInt
    {32, 1, 1, 2, RG, Float16, kVertex},                             // RG16Float
    {64, 1, 1, 2, RG, UInt32, kInt | kVertex},                       // RG32UInt
    {64, 1, 1, 2, RG, Int32, kInt | kVertex},                        // RG32SInt
    {64, 1, 1, 2, RG, Float32, kVertex},                             // RG32Float
    {128, 1, 1, 2, RG, Float64, kVertex},                            // RG64Float
    {24, 1, 1, 3, RGB, UInt8, kNorm | kVertex},                      // RGB8UNorm
    {24, 1, 1, 3, RGB, UInt8, kNorm | kSRGB | kVertex},              // RGB8UNorm_sRGB
    {24, 1, 1, 3, RGB, Int8, kNorm | kVertex},                       // RGB8SNorm
    {24, 1, 1, 3, RGB, UInt8, kInt | kVertex},                       // RGB8UInt
    {24, 1, 1, 3, RGB, Int8, kInt | kVertex},                        // RGB8SInt
    {48, 1, 1, 3, RGB, UInt16, kNorm | kVertex},                     // RGB16UNorm
    {48, 1, 1, 3, RGB, Int16, kNorm | kVertex},                      // RGB16SNorm
    {48, 1, 1, 3, RGB, UInt16, kInt | kVertex},                      // RGB16UInt
    {48, 1, 1, 3, RGB, Int16, kInt | kVertex},                       // RGB16SInt
    {48, 1, 1, 3, RGB, Float16, kVertex},                            // RGB16Float
    {96, 1, 1, 3, RGB, UInt32, kInt | kVertex},                      // RGB32UInt
    {96, 1, 1, 3, RGB, Int32, kInt | kVertex},                       // RGB32SInt
    {96, 1, 1, 3, RGB, Float32, kVertex},                            // RGB32Float
    {192, 1, 1, 3, RGB, Float64, kVertex},                           // RGB64Float
    {32, 1, 1, 4, RGBA, UInt8, kNorm | kVertex},                     // RGBA8UNorm
    {32, 1, 1, 4, RGBA, UInt8, kNorm | kSRGB | kVertex},             // RGBA8UNorm_sRGB
    {32, 1, 1, 4, RGBA, Int8, kNorm | kVertex},                      // RGBA8SNorm
    {32, 1, 1, 4, RGBA, UInt8, kInt | kVertex},                      // RGBA8UInt
    {32, 1, 1, 4, RGBA, Int8, kInt | kVertex},                       // RGBA8SInt
    {64, 1, 1, 4, RGBA, UInt16, kNorm | kVertex},                    // RGBA16UNorm
    {64, 1, 1, 4, RGBA, Int16, kNorm | kVertex},                     // RGBA16SNorm
    {64, 1, 1, 4, RGBA, UInt16, kInt | kVertex},                     // RGBA16UInt
    {64, 1, 1, 4, RGBA, Int16, kInt | kVertex},                      // RGBA16SInt
    {64, 1, 1, 4, RGBA, Float16, kVertex},                           // RGBA16Float
    {128, 1, 1, 4, RGBA, UInt32, kInt | kVertex},                    // RGBA32UInt
    {128, 1, 1, 4, RGBA, Int32, kInt | kVertex},                     // RGBA32SInt
    {128, 1, 1, 4, RGBA, Float32, kVertex},                          // RGBA32Float
    {256, 1, 1, 4, RGBA, Float64, kVertex},                          // RGBA64Float
    {32, 1, 1, 4, BGRA, UInt8, kNorm},                               // BGRA8UNorm
    {32, 1, 1, 4, BGRA, UInt8, kNorm | kSRGB},                       // BGRA8UNorm_sRGB
    {32, 1, 1, 4, BGRA, Int8, kNorm},                                // BGRA8SNorm
    {32, 1, 1, 4, BGRA, UInt8, kInt},                                // BGRA8UInt
    {32, 1, 1, 4, BGRA, Int8, kInt},                                 // BGRA8SInt
    {32, 1, 1, 4, RGBA, Undefined, kNorm | kPacked},                 // RGB10A2UNorm
    {32, 1, 1, 4, RGBA, Undefined, kInt | kPacked},                  // RGB10A2UInt
    {32, 1, 1, 3, RGB, Undefined, kPacked},                          // RG11B10Float
    {32, 1, 1, 3, RGB, Undefined, kPacked},                          // RGB9E5Float
    {16, 1, 1, 1, Depth, UInt16, kNorm | kDepth},                    // D16UNorm
    {32, 1, 1, 2, DepthStencil, UInt16, kNorm | kDepth | kStencil},  // D24UNormS8UInt
    {32, 1, 1, 1, Depth, Float32, kDepth},                           // D32Float
    {64, 1, 1, 2, DepthStencil, Float32, kDepth | kStencil},         // D32FloatS8X24UInt
    {64, 4, 4, 4, BC1, UInt8, kNorm | kBlocks},                      // BC1UNorm
    {64, 4, 4, 4, BC1, UInt8, kNorm | kSRGB | kBlocks},              // BC1UNorm_sRGB
    {128, 4, 4, 4, BC2, UInt8, kNorm | kBlocks},                     // BC2UNorm
    {128, 4, 4, 4, BC2, UInt8, kNorm | kSRGB | kBlocks},             // BC2UNorm_sRGB
    {128, 4, 4, 4, BC3, UInt8, kNorm | kBlocks},                     // BC3UNorm
    {128, 4, 4, 4, BC3, UInt8, kNorm | kSRGB | kBlocks},             // BC3UNorm_sRGB
    {64, 4, 4, 1, BC4, UInt8, kNorm | kBlocks},                      // BC4UNorm
    {64, 4, 4, 1, BC4, Int8, kNorm | kBlocks},                       // BC4SNorm
    {128, 4, 4, 2, BC5, UInt8, kNorm | kBlocks},                     // BC5UNorm
    {128, 4, 4, 2, BC5, Int8, kNorm | kBlocks},                      // BC5SNorm
    {128, 4, 4, 4, ASTC4x4, UInt8, kNorm | kBlocks},                 // ASTC4x4
    {128, 5, 5, 4, ASTC5x5, UInt8, kNorm | kBlocks},                 // ASTC5x5
    {128, 6, 6, 4, ASTC6x6, UInt8, kNorm | kBlocks},                 // ASTC6x6
    {128, 8, 8, 4, ASTC8x8, UInt8, kNorm | kBlocks},                 // ASTC8x8
    {128, 10, 10, 4, ASTC10x10, UInt8, kNorm | kBlocks},             // ASTC10x10
    {128, 12, 12, 4, ASTC12x12, UInt8, kNorm | kBlocks},             // ASTC12x12
    {64, 4, 4, 3, ETC2RGB8, UInt8, kNorm | kBlocks},                 // ETC2RGB8
    {128, 4, 4, 4, ETC2RGBA8, UInt8, kNorm | kBlocks},               // ETC2RGBA8
};
// Catches a format added to one side only. It compares just the counts, so two swapped rows would
// go unnoticed and give wrong answers; a new row has to stand at the place of its enum value. A
// new last format has to be named here too.
static_assert(std::size(kFormats) == std::size_t(Format::ETC2RGBA8) + 1);

// With several bits in flag, one match is enough; IsDepthStencilFormat() depends on that.
bool hasFlag(Format format, uint32_t flag) {
    return (GetFormatAttribs(format).flags & flag) != 0;
}

}  // namespace

// The reference points into the constant table, so it stays valid for as long as the program runs.
const FormatAttributes& GetFormatAttribs(Format format) {
    const auto index = std::size_t(format);
    // A value beyond the table gets the entry of Undefined, whose zero sizes and flags make the
    // tests below answer false and the footprint 0.
    return kFormats[index < std::size(kFormats) ? index : 0];
}

bool IsCompressedFormat(Format format) {
    return hasFlag(format, FormatFlags::IsCompressed);
}

// True for a depth format without stencil as well, such as D16UNorm; IsStencilFormat() tells the
// two apart.
bool IsDepthStencilFormat(Format format) {
    return hasFlag(format, FormatFlags::HasDepth | FormatFlags::HasStencil);
}

bool IsDepthFormat(Format format) {
    return hasFlag(format, FormatFlags::HasDepth);
}

bool IsStencilFormat(Format format) {
    return hasFlag(format, FormatFlags::HasStencil);
}

bool IsNormalizedFormat(Format format) {
    return hasFlag(format, FormatFlags::IsNormalized);
}

// Goes by enum position and not by the IsInteger flag. Normalized formats within the range count
// as integral, so RGBA8UNorm gives true and RGBA16Float false.
bool IsIntegralFormat(Format format) {
    return format >= Format::L8UNorm && format <= Format::BGRA8SInt && !IsFloatFormat(format);
}

// The bound decides some cases: D32Float has the data type Float32 but comes after BGRA8UNorm, so
// the answer is false.
bool IsFloatFormat(Format format) {
    return format < Format::BGRA8UNorm && IsFloatDataType(GetFormatAttribs(format).dataType);
}

// Counts whole blocks: 256 texels of BC1UNorm are 16 blocks of 64 bits, or 128 bytes, and 100
// texels of RGBA8UNorm take 400. Only the number of texels is known here, not the shape, so
// callers have to round width and height up to whole blocks first: 10 by 10 in BC1UNorm gives 0,
// 12 by 12 gives 72.
std::size_t GetMemoryFootprint(Format format, std::size_t numTexels) {
    const FormatAttributes& attribs = GetFormatAttribs(format);
    const std::size_t blockTexels = attribs.blockWidth * attribs.blockHeight;
    // Undefined has blocks of no size, so the zero test has to come before the remainder, which
    // would divide by zero.
    if (blockTexels == 0 || numTexels % blockTexels != 0) return 0;
    return numTexels / blockTexels * attribs.bitSize / 8;
}

// Needs the compressed formats to stand together in the enum, from BC1 to ETC2RGBA8.
bool IsCompressedFormat(ImageFormat format) {
    return format >= BC1 && format <= ETC2RGBA8;
}

bool IsDepthStencilFormat(ImageFormat format) {
    return format == Depth || format == DepthStencil;
}

// Gives channels per pixel, not bytes. A value past the list gives 0, and so does the footprint
// worked out from it.
uint32_t ImageFormatSize(ImageFormat format) {
    constexpr uint8_t kChannels[] = {1, 1, 1, 2, 3, 3, 4, 4, 4, 4, 1, 2};
    const auto index = std::size_t(format);
    return index < std::size(kChannels) ? kChannels[index] : 0;
}

// RGB with Float32 takes 3 times 4 bytes, so 100 pixels make 1200. Pixels are taken as tightly
// packed, with no padding at the end of a row.
std::size_t GetMemoryFootprint(ImageFormat format, DataType dataType, std::size_t numPixels) {
    return numPixels * ImageFormatSize(format) * DataTypeSize(dataType);
}

uint32_t DataTypeSize(DataType dataType) {
    // The place in the list is the value of the DataType, so a type added in the middle of the
    // enum needs its size at the same place here.
    constexpr uint8_t kBytes[] = {0, 1, 1, 2, 2, 4, 4, 2, 4, 8};
    const auto index = std::size_t(dataType);
    return index < std::size(kBytes) ? kBytes[index] : 0;
}

// Covers the signed types only; the unsigned ones have their own test below, so a check for whole
// numbers needs both.
bool IsIntDataType(DataType dataType) {
    return dataType == Int8 || dataType == Int16 || dataType == Int32;
}

bool IsUIntDataType(DataType dataType) {
    return dataType == UInt8 || dataType == UInt16 || dataType == UInt32;
}

// Relies on the floating-point types standing next to each other in the enum, from Float16 to
// Float64.
bool IsFloatDataType(DataType dataType) {
    return dataType >= Float16 && dataType <= Float64;
}

}  // namespace KGL
