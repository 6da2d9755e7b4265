/*
 * Converts pixel buffers in CPU memory between channel orders and channel types, copies regions
 * and fills new buffers with a color. The public conversions validate first; convert then picks
 * one of two passes or chains them. convertDataType rewrites channels through a double, and
 * convertFormat moves them with their bits unchanged. Both run their loops through split, possibly
 * on several threads, so each range of work must write only its own part of the destination.
 */
#include "kestrom/kgl/ImageConversion.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>
#include <stdexcept>
#include <string_view>
#include <thread>
#include <vector>

#include "kestrom/kgl/Except.h"

namespace KGL {

namespace {

// One channel as a number from 0 to 1, whatever its type. Floats may lie outside.
struct ValueAccess {
    // Going through a double lets any two types be joined without code for each pair.
    double (*read)(const std::byte* from);
    void (*write)(std::byte* to, double value);
};

// Computed in double because the distance doesn't fit a signed T: 127 + 128 = 255 for int8_t.
template <typename T>
constexpr double kSteps = double(std::numeric_limits<T>::max()) - std::numeric_limits<T>::min();

// An integer type's lowest value reads as 0 and its highest as 1. A signed zero therefore lands
// near the middle: int8_t 0 gives 128 / 255, about 0.502, which is 128 in UInt8.
template <typename T>
double readValue(const std::byte* from) {
    T value;
    // Copying the bytes works at any address, while a read through a T pointer would need
    // alignment.
    std::memcpy(&value, from, sizeof value);
    if constexpr (std::is_integral_v<T>)
        return (double(value) - std::numeric_limits<T>::min()) / kSteps<T>;
    else
        return value;
}

template <typename T>
void writeValue(std::byte* to, double value) {
    // Only integers are clamped, as casting a number outside T's range is undefined. Floats keep
    // values beyond 0 and 1.
    if constexpr (std::is_integral_v<T>) {
        value = value > 0 ? std::min(value, 1.0) : 0;  // NaN becomes 0
        value = value * kSteps<T> + std::numeric_limits<T>::min();
    }
    // For integers the cast drops the fraction: 0.5 in UInt8 is 127.5 and becomes 127.
    const T converted = static_cast<T>(value);
    std::memcpy(to, &converted, sizeof converted);
}

double readHalf(const std::byte* from) {
    uint16_t bits;
    std::memcpy(&bits, from, sizeof bits);
    return DecompressFloat16(bits);
}

void writeHalf(std::byte* to, double value) {
    const uint16_t bits = CompressFloat16(float(value));
    std::memcpy(to, &bits, sizeof bits);
}

const ValueAccess& accessFor(DataType dataType) {
    static constexpr ValueAccess kAccess[] = {
        {readValue<int8_t>, writeValue<int8_t>},
        {readValue<uint8_t>, writeValue<uint8_t>},
        {readValue<int16_t>, writeValue<int16_t>},
        {readValue<uint16_t>, writeValue<uint16_t>},
        {readValue<int32_t>, writeValue<int32_t>},
        {readValue<uint32_t>, writeValue<uint32_t>},
        {readHalf, writeHalf},
        {readValue<float>, writeValue<float>},
        {readValue<double>, writeValue<double>},
    };
    // The rows must follow DataType's order. Float16 lies 6 after Int8 and so takes the seventh
    // row.
    return kAccess[std::size_t(dataType) - std::size_t(DataType::Int8)];
}

// A letter's position is the channel's place in the pixel: b is at 2 in rgba but at 0 in bgra.
// Depth and compressed formats lie beyond the table and must be rejected before the call.
std::string_view channelsOf(ImageFormat format) {
    // Luminance has a channel, but none that another format has.
    static constexpr std::string_view kChannels[] = {"a",   "l",    "r",    "rg",   "rgb",
                                                     "bgr", "rgba", "bgra", "argb", "abgr"};
    return kChannels[std::size_t(format)];
}

// Calls work(begin, end) for all items, on several threads when there is enough to do.
template <typename Work>
void split(std::size_t items, std::size_t threadCount, const Work& work) {
    constexpr std::size_t kMinItems = 64;
    if (threadCount >= kMaxThreadCount) threadCount = std::thread::hardware_concurrency();
    const std::size_t threads = std::min(threadCount, items / kMinItems);
    // With fewer than 128 items, a thread count of 0 or 1, or an unknown core count (reported as
    // 0), all work stays on the calling thread.
    if (threads < 2) return work(std::size_t{0}, items);

    // 1000 items on 3 threads make blocks of 333, and the caller does the one left over. When
    // nothing is left it gets an empty range, which work must accept.
    const std::size_t block = items / threads;
    // The threads are joined when this vector is destroyed on return. That keeps the referenced
    // work alive long enough and means the data is complete once split returns.
    std::vector<std::jthread> workers;
    for (std::size_t i = 0; i < threads; ++i)
        workers.emplace_back(std::cref(work), i * block, (i + 1) * block);
    work(threads * block, items);
}

void convertDataType(const SrcImageDescriptor& src, const DstImageDescriptor& dst,
                     std::size_t threadCount) {
    const std::size_t srcSize = DataTypeSize(src.dataType);
    const std::size_t dstSize = DataTypeSize(dst.dataType);
    // Counts channels, not pixels, since the format is the same on both sides. 12 bytes of UInt8
    // are 12 channels and need exactly 48 bytes as Float32.
    const std::size_t count = src.dataSize / srcSize;
    if (dst.dataSize != count * dstSize)
        throw std::invalid_argument(
            "cannot convert image data type with destination buffer size mismatch");

    const auto read = accessFor(src.dataType).read;
    const auto write = accessFor(dst.dataType).write;
    const auto* from = static_cast<const std::byte*>(src.data);
    auto* to = static_cast<std::byte*>(dst.data);
    split(count, threadCount, [=](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) write(to + i * dstSize, read(from + i * srcSize));
    });
}

// Moves channels of an unsigned type as wide as theirs.
template <typename Channel>
void reorderChannels(const SrcImageDescriptor& src, const DstImageDescriptor& dst,
                     std::size_t threadCount) {
    const std::string_view from = channelsOf(src.format);
    const std::string_view to = channelsOf(dst.format);
    const std::size_t pixels = src.dataSize / sizeof(Channel) / from.size();
    split(pixels, threadCount, [&](std::size_t begin, std::size_t end) {
        // Handles one destination channel at a time, so its source is looked up once per range and
        // not for each pixel. From RGB to BGRA, b reads index 2, g 1, r 0, and a is missing.
        for (std::size_t c = 0; c < to.size(); ++c) {
            // A missing channel is read again and again from the value it takes.
            Channel missing;
            // Channel knows only the width, so the value is written by the real type: full alpha
            // is 255 in UInt8 but 0x3C00 in Float16. In signed types the 0 becomes the lowest
            // value, -128 in Int8.
            accessFor(src.dataType).write(reinterpret_cast<std::byte*>(&missing), to[c] == 'a');
            const std::size_t index = from.find(to[c]);
            const bool found = index != from.npos;
            const std::size_t step = found ? from.size() : 0;
            const Channel* read =
                found ? static_cast<const Channel*>(src.data) + begin * step + index : &missing;
            Channel* write = static_cast<Channel*>(dst.data) + begin * to.size() + c;
            for (std::size_t i = begin; i < end; ++i, read += step, write += to.size())
                *write = *read;
        }
    });
}

void convertFormat(const SrcImageDescriptor& src, const DstImageDescriptor& dst,
                   std::size_t threadCount) {
    // Dividing by the source's channel count leaves the bytes of one channel over all pixels: 12
    // bytes of RGB UInt8 / 3 * 4 = 16 bytes of RGBA.
    if (dst.dataSize != src.dataSize / ImageFormatSize(src.format) * ImageFormatSize(dst.format))
        throw std::invalid_argument(
            "cannot convert image format with destination buffer size mismatch");
    // Only the width matters for moving bits, so Float32, Int32 and UInt32 share one instance.
    switch (DataTypeSize(src.dataType)) {
        case 1:
            return reorderChannels<uint8_t>(src, dst, threadCount);
        case 2:
            return reorderChannels<uint16_t>(src, dst, threadCount);
        case 4:
            return reorderChannels<uint32_t>(src, dst, threadCount);
        case 8:
            return reorderChannels<uint64_t>(src, dst, threadCount);
    }
}

void validateFormat(ImageFormat format) {
    if (IsDepthStencilFormat(format))
        throw std::invalid_argument("cannot convert depth-stencil image formats");
    if (ImageFormatSize(format) == 0)
        throw std::invalid_argument("cannot convert compressed image formats");
}

void validateSize(std::size_t dataSize, ImageFormat format, DataType dataType, const char* role) {
    const std::size_t pixelSize = GetMemoryFootprint(format, dataType, 1);
    // Data must be whole pixels: at 3 bytes for RGB UInt8, 10 bytes throw and 0 pass. The test for
    // 0 comes first because the remainder would divide by it.
    if (pixelSize == 0 || dataSize % pixelSize != 0)
        throw std::invalid_argument(std::string(role) +
                                    " image data size is not a multiple of the " + role +
                                    " data type size");
}

void validateSource(const SrcImageDescriptor& src) {
    if (!src.data) ThrowNullPointerExcept("ValidateSourceImageDesc", "imageDesc.data");
    validateFormat(src.format);
    validateSize(src.dataSize, src.format, src.dataType, "source");
}

// Both descriptions are valid and differ.
void convert(const SrcImageDescriptor& src, const DstImageDescriptor& dst,
             std::size_t threadCount) {
    if (src.format == dst.format) return convertDataType(src, dst, threadCount);
    if (src.dataType == dst.dataType) return convertFormat(src, dst, threadCount);

    // convertFormat needs one type on both sides, so the type changes first, into a temporary
    // buffer in the source's order. Four RGB UInt8 pixels grow from 12 to 48 bytes as RGB Float32,
    // then to 64 as RGBA Float32.
    const std::size_t size = src.dataSize / DataTypeSize(src.dataType) * DataTypeSize(dst.dataType);
    const ByteBuffer typed = GenerateEmptyByteBuffer(size, false);
    convertDataType(src, {src.format, dst.dataType, typed.get(), size}, threadCount);
    convertFormat({src.format, dst.dataType, typed.get(), size}, dst, threadCount);
}

// The position of a region's first pixel.
std::size_t regionStart(const Offset3D& offset, uint32_t rowStride, uint32_t layerStride,
                        const Extent3D& extent, std::size_t pixelSize, std::size_t dataSize,
                        const char* role) {
    const uint64_t x = uint32_t(offset.x), y = uint32_t(offset.y), z = uint32_t(offset.z);
    // One past the region's last pixel. For offset (2, 1, 0), extent 4 x 3 x 1 and row stride 10
    // it is 10 * 3 + 2 + 4 = 36, so the buffer must hold 36 pixels; the region starts at pixel 12.
    const uint64_t end = layerStride * (z + extent.depth - 1) +
                         rowStride * (y + extent.height - 1) + x + extent.width;
    if (offset.x < 0 || offset.y < 0 || offset.z < 0 || end > dataSize / pixelSize)
        throw std::out_of_range(std::string(role) + " image buffer region out of range");
    return pixelSize * (layerStride * z + rowStride * y + x);
}

}  // namespace

bool ConvertImageBuffer(const SrcImageDescriptor& src, const DstImageDescriptor& dst,
                        std::size_t threadCount) {
    validateSource(src);
    if (!dst.data) ThrowNullPointerExcept("ValidateDestinationImageDesc", "imageDesc.data");
    validateFormat(dst.format);
    validateSize(dst.dataSize, dst.format, dst.dataType, "destination");
    // dst stays unwritten here, so the caller must go on with src. Invalid descriptions have
    // already thrown by now, even when nothing would change.
    if (src.format == dst.format && src.dataType == dst.dataType) return false;
    convert(src, dst, threadCount);
    return true;
}

ByteBuffer ConvertImageBuffer(const SrcImageDescriptor& src, ImageFormat dstFormat,
                              DataType dstDataType, std::size_t threadCount) {
    validateSource(src);
    validateFormat(dstFormat);
    // 0 is a multiple of any size, so this tests only that the destination has a pixel size.
    validateSize(0, dstFormat, dstDataType, "destination");
    if (src.format == dstFormat && src.dataType == dstDataType) return nullptr;

    const std::size_t pixels = src.dataSize / GetMemoryFootprint(src.format, src.dataType, 1);
    const std::size_t size = GetMemoryFootprint(dstFormat, dstDataType, pixels);
    ByteBuffer converted = GenerateEmptyByteBuffer(size, false);
    convert(src, {dstFormat, dstDataType, converted.get(), size}, threadCount);
    return converted;
}

void CopyImageBufferRegion(const DstImageDescriptor& dst, const Offset3D& dstOffset,
                           uint32_t dstRowStride, uint32_t dstLayerStride,
                           const SrcImageDescriptor& src, const Offset3D& srcOffset,
                           uint32_t srcRowStride, uint32_t srcLayerStride, const Extent3D& extent) {
    if (src.format != dst.format || src.dataType != dst.dataType)
        throw std::invalid_argument(
            "cannot copy image buffer region with source and destination images having different "
            "format or data type");
    const std::size_t pixelSize = GetMemoryFootprint(src.format, src.dataType, 1);
    // Empty regions must leave here, because regionStart subtracts 1 from height and depth.
    if (pixelSize == 0 || extent.width == 0 || extent.height == 0 || extent.depth == 0) return;

    const std::size_t dstStart = regionStart(dstOffset, dstRowStride, dstLayerStride, extent,
                                             pixelSize, dst.dataSize, "destination");
    const std::size_t srcStart = regionStart(srcOffset, srcRowStride, srcLayerStride, extent,
                                             pixelSize, src.dataSize, "source");
    // BitBlit counts in bytes: a stride of 10 RGBA UInt8 pixels becomes 40.
    BitBlit(extent, uint32_t(pixelSize), static_cast<std::byte*>(dst.data) + dstStart,
            dstRowStride * pixelSize, dstLayerStride * pixelSize,
            static_cast<const std::byte*>(src.data) + srcStart, srcRowStride * pixelSize,
            srcLayerStride * pixelSize);
}

// Copies in the longest runs the strides allow: all at once, by layer or by row. It checks no
// bounds, and memcpy requires that dst and src don't overlap.
void BitBlit(const Extent3D& extent, uint32_t bytesPerPixel, void* dst, std::size_t dstRowStride,
             std::size_t dstLayerStride, const void* src, std::size_t srcRowStride,
             std::size_t srcLayerStride) {
    const std::size_t rowSize = std::size_t{extent.width} * bytesPerPixel;
    const std::size_t layerSize = rowSize * extent.height;
    // Both sides must be packed. Rows of 16 bytes with a stride of 40 have gaps, and copying
    // across them would overwrite bytes outside the region.
    const bool rowsTouch = dstRowStride == rowSize && srcRowStride == rowSize;
    const bool layersTouch = dstLayerStride == layerSize && srcLayerStride == layerSize;
    if (rowsTouch && layersTouch) {
        std::memcpy(dst, src, layerSize * extent.depth);
        return;
    }
    for (uint32_t z = 0; z < extent.depth; ++z) {
        std::byte* to = static_cast<std::byte*>(dst) + z * dstLayerStride;
        const std::byte* from = static_cast<const std::byte*>(src) + z * srcLayerStride;
        if (rowsTouch) {
            std::memcpy(to, from, layerSize);
            continue;
        }
        for (uint32_t y = 0; y < extent.height; ++y)
            std::memcpy(to + y * dstRowStride, from + y * srcRowStride, rowSize);
    }
}

ByteBuffer GenerateImageBuffer(ImageFormat format, DataType dataType, std::size_t numPixels,
                               const Color<double, 4>& color) {
    // The color is treated as an image of one pixel; its converted bytes are then repeated.
    const SrcImageDescriptor pixel{ImageFormat::RGBA, DataType::Float64, &color, sizeof color};
    const ByteBuffer converted = ConvertImageBuffer(pixel, format, dataType);
    // Null means the target is RGBA Float64 already, so the color's own bytes serve. Otherwise
    // first points into converted, which must outlive the loop.
    const void* first = converted ? converted.get() : pixel.data;

    const std::size_t pixelSize = GetMemoryFootprint(format, dataType, 1);
    ByteBuffer buffer = GenerateEmptyByteBuffer(pixelSize * numPixels, false);
    for (std::size_t i = 0; i < numPixels; ++i)
        std::memcpy(buffer.get() + i * pixelSize, first, pixelSize);
    return buffer;
}

ByteBuffer GenerateEmptyByteBuffer(std::size_t size, bool initialize) {
    return initialize ? std::make_unique<std::byte[]>(size)
                      : std::make_unique_for_overwrite<std::byte[]>(size);
}

uint16_t CompressFloat16(float value) {
    constexpr uint16_t kInfinity = 0x7C00;
    const auto bits = std::bit_cast<uint32_t>(value);
    // Moves the sign from bit 31 to bit 15. It joins each result, so -0 stays -0.
    const auto sign = uint16_t(bits >> 16 & 0x8000);
    const float magnitude = std::abs(value);
    // NaN fails both comparisons below, so it must be caught first. 0x200 keeps the mantissa from
    // being 0, which would mean infinity.
    if (std::isnan(value)) return sign | kInfinity | 0x200;
    if (magnitude > 65504) return sign | kInfinity;
    // Below 2^-14 the steps no longer shrink.
    if (magnitude < 0x1p-14f) return sign | uint16_t(magnitude * 0x1p24f);
    // The exponent bias drops from 127 to 15, hence 112, and the mantissa from 23 bits to 10,
    // hence 13. For 1.0, 0x3F800000 - 0x38000000 = 0x07800000, which shifts to 0x3C00.
    return sign | uint16_t(((bits & 0x7FFFFFFF) - (112u << 23)) >> 13);
}

float DecompressFloat16(uint16_t value) {
    const uint32_t exponent = value >> 10 & 0x1F;
    const uint32_t mantissa = value & 0x3FF;
    // Exponent 0 has no implied leading 1: mantissa 512 means 512 * 2^-24 = 2^-15. 0x1F marks
    // infinity or NaN. Otherwise adding 112 restores the bias: 0x3E00 has exponent 15 and mantissa
    // 0x200, which gives 1.5.
    float magnitude;
    if (exponent == 0)
        magnitude = float(mantissa) * 0x1p-24f;
    else if (exponent == 0x1F)
        magnitude = std::bit_cast<float>(0x7F800000u | mantissa << 13);
    else
        magnitude = std::bit_cast<float>((exponent + 112) << 23 | mantissa << 13);
    return value & 0x8000 ? -magnitude : magnitude;
}

}  // namespace KGL
