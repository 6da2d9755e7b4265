/*
 * Checks the conversion of pixel data between channel orders and data types, the half-float
 * helpers and the copying of regions between buffers. Most conversions go through convert, which
 * wraps typed vectors around ConvertImageBuffer and sizes the result from the memory footprint of
 * the formats. Expected values are exact, since converted numbers, filled channels and thread
 * boundaries must all be reproducible.
 */
#include "kestrom/kgl/ImageConversion.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>
#include <numeric>
#include <stdexcept>
#include <vector>

using namespace KGL;

namespace {

// Format or type must differ between the two sides: for equal ones ConvertImageBuffer returns
// null, and the copy below would read from it.
template <typename To, typename From>
std::vector<To> convert(const std::vector<From>& values, ImageFormat fromFormat, DataType fromType,
                        ImageFormat toFormat, DataType toType, std::size_t threads = 0) {
    const std::size_t bytes = values.size() * sizeof(From);
    const ByteBuffer buffer =
        ConvertImageBuffer({fromFormat, fromType, values.data(), bytes}, toFormat, toType, threads);
    // The source size decides the number of pixels: 6 bytes of 8-bit RGB are 2 pixels, which
    // become 8 bytes of RGBA.
    const std::size_t pixels = bytes / GetMemoryFootprint(fromFormat, fromType, 1);
    std::vector<To> converted(GetMemoryFootprint(toFormat, toType, pixels) / sizeof(To));
    std::memcpy(converted.data(), buffer.get(), converted.size() * sizeof(To));
    return converted;
}

}  // namespace

TEST(ImageConversion, KeepsTheRangeOfEveryType) {
    using enum DataType;
    constexpr auto R = ImageFormat::R;
    const std::vector<uint8_t> bytes{0, 51, 255};
    // The whole unsigned range is laid over the whole signed one, so 51 becomes 51 - 128 = -77.
    EXPECT_EQ(convert<int8_t>(bytes, R, UInt8, R, Int8), (std::vector<int8_t>{-128, -77, 127}));
    // 51 / 255 is 0.2, and a fifth of 0xFFFFFFFF is 0x33333333.
    EXPECT_EQ(convert<uint32_t>(bytes, R, UInt8, R, UInt32),
              (std::vector<uint32_t>{0, 0x33333333, 0xFFFFFFFF}));
    EXPECT_EQ(convert<float>(bytes, R, UInt8, R, Float32), (std::vector<float>{0, 0.2f, 1}));
    // 0.2 is 1.6 / 8; the fraction 0.6 * 1024 = 614.4 is cut to 614, or 0x266, beneath the
    // exponent bits 0x3000.
    EXPECT_EQ(convert<uint16_t>(bytes, R, UInt8, R, Float16),
              (std::vector<uint16_t>{0, 0x3266, 0x3C00}));

    // Brighter than white, darker than black, and no number at all.
    const std::vector<float> wild{2, -1, std::numeric_limits<float>::quiet_NaN()};
    // Values outside 0 to 1 are clamped before scaling, and NaN ends at the lowest value of the
    // target type.
    EXPECT_EQ(convert<uint8_t>(wild, R, Float32, R, UInt8), (std::vector<uint8_t>{255, 0, 0}));
    EXPECT_EQ(convert<int32_t>(wild, R, Float32, R, Int32),
              (std::vector<int32_t>{INT32_MAX, INT32_MIN, INT32_MIN}));
}

TEST(ImageConversion, MovesChannelsAndFillsMissingOnes) {
    const std::vector<uint8_t> rgb{1, 2, 3, 4, 5, 6};
    // Two pixels show that the step from one to the next is right as well. A missing channel gets
    // the type's largest value, so RGB turned into Alpha is opaque, and channels without a place
    // in the target are dropped.
    const struct {
        ImageFormat format;
        std::vector<uint8_t> expected;
    } cases[] = {
        {ImageFormat::BGR, {3, 2, 1, 6, 5, 4}},
        {ImageFormat::RGBA, {1, 2, 3, 255, 4, 5, 6, 255}},
        {ImageFormat::ARGB, {255, 1, 2, 3, 255, 4, 5, 6}},
        {ImageFormat::ABGR, {255, 3, 2, 1, 255, 6, 5, 4}},
        {ImageFormat::R, {1, 4}},
        {ImageFormat::Alpha, {255, 255}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(
            convert<uint8_t>(rgb, ImageFormat::RGB, DataType::UInt8, c.format, DataType::UInt8),
            c.expected)
            << int(c.format);

    // Order and type at once.
    EXPECT_EQ(convert<float>(rgb, ImageFormat::RGB, DataType::UInt8, ImageFormat::BGRA,
                             DataType::Float32)[3],
              1.0f);
}

TEST(ImageConversion, ThreadsShareTheWorkWithoutGaps) {
    // 1003 pixels divide evenly by neither 3 nor 8: shares of 334 leave one pixel over, shares of
    // 125 leave three. A lost remainder would show, as every value is different and none is zero.
    std::vector<uint16_t> values(1003 * 2);
    std::iota(values.begin(), values.end(), uint16_t{1});
    const auto run = [&](std::size_t threads) {
        return convert<double>(values, ImageFormat::RG, DataType::UInt16, ImageFormat::RGB,
                               DataType::Float64, threads);
    };
    // The run with the default thread count of the helper serves as the reference for the others.
    const std::vector<double> expected = run(0);
    for (const std::size_t threads : {std::size_t{3}, std::size_t{8}, kMaxThreadCount})
        EXPECT_EQ(run(threads), expected) << threads;
}

TEST(ImageConversion, RefusesWhatItCannotConvert) {
    // Sixteen bytes are 4 pixels of 8-bit RGBA but no whole number of RGB pixels, which is what
    // the fifth refusal relies on.
    uint8_t data[16] = {};
    const auto convertTo = [&](ImageFormat from, DataType type, std::size_t size, ImageFormat to) {
        return ConvertImageBuffer({from, type, data, size}, to, DataType::UInt8);
    };
    EXPECT_THROW(convertTo(ImageFormat::BC1, DataType::UInt8, 16, ImageFormat::RGBA),
                 std::invalid_argument);
    EXPECT_THROW(convertTo(ImageFormat::RGBA, DataType::UInt8, 16, ImageFormat::ASTC4x4),
                 std::invalid_argument);
    EXPECT_THROW(convertTo(ImageFormat::Depth, DataType::Float32, 16, ImageFormat::R),
                 std::invalid_argument);
    EXPECT_THROW(convertTo(ImageFormat::RGBA, DataType::Undefined, 16, ImageFormat::R),
                 std::invalid_argument);
    EXPECT_THROW(convertTo(ImageFormat::RGB, DataType::UInt8, 16, ImageFormat::R),
                 std::invalid_argument);
    // Four pixels need 12 bytes of RGB. The 15 given would hold them, but the size of the
    // destination has to match.
    EXPECT_THROW(ConvertImageBuffer({ImageFormat::RGBA, DataType::UInt8, data, 16},
                                    {ImageFormat::RGB, DataType::UInt8, data, 15}),
                 std::invalid_argument);
    // Equal format and type need no conversion: null tells the caller to go on using its own data.
    EXPECT_EQ(convertTo(ImageFormat::RGBA, DataType::UInt8, 16, ImageFormat::RGBA), nullptr);
}

TEST(ImageConversion, HalfPrecisionKeepsWhatFits) {
    // Each pair must hold in both directions. 65504 is the largest finite half, 0x1p-14 the
    // smallest normal one and 0x1p-24 the smallest above zero; below 0x1p-14 the bits simply count
    // steps of 0x1p-24, so -3 steps are 0x8003.
    const struct {
        float value;
        uint16_t half;
    } exact[] = {{0, 0},
                 {1, 0x3C00},
                 {-2, 0xC000},
                 {65504, 0x7BFF},
                 {0x1p-14f, 0x400},
                 {0x1p-24f, 0x0001},
                 {-0x3p-24f, 0x8003},
                 {INFINITY, 0x7C00}};
    for (const auto& e : exact) {
        EXPECT_EQ(CompressFloat16(e.value), e.half) << e.value;
        EXPECT_EQ(DecompressFloat16(e.half), e.value) << e.value;
    }
    // Too large for a half, so it becomes infinity.
    EXPECT_EQ(CompressFloat16(70000), 0x7C00);
    // Halves just above 1 are 0x1p-10 apart. This lies three quarters of a step up, so rounding
    // would give 0x3C01.
    EXPECT_EQ(CompressFloat16(1 + 0x1.8p-11f), 0x3C00);  // cut, not rounded
    // NaN equals nothing, itself included, so it cannot stand in the table.
    EXPECT_TRUE(std::isnan(DecompressFloat16(CompressFloat16(NAN))));
}

TEST(ImageConversion, CopiesRegionsWithinBothImages) {
    // Each byte holds its own offset, so the result tells where it was read.
    std::vector<uint8_t> from(5 * 4 * 2);  // two layers of four rows
    std::iota(from.begin(), from.end(), uint8_t{0});
    std::vector<uint8_t> to(4 * 4, 0xFF);
    const DstImageDescriptor dst{ImageFormat::R, DataType::UInt8, to.data(), to.size()};
    const SrcImageDescriptor src{ImageFormat::R, DataType::UInt8, from.data(), from.size()};

    // The read starts at 1 * 20 + 1 * 5 + 3 = 28 and goes on a row later at 33; the write starts
    // at 2 * 4 + 1 = 9 and goes on at 13.
    CopyImageBufferRegion(dst, {1, 2, 0}, 4, 16, src, {3, 1, 1}, 5, 20, {2, 2, 1});
    EXPECT_EQ(to, (std::vector<uint8_t>{255, 255, 255, 255, 255, 255, 255, 255,  //
                                        255, 28, 29, 255, 255, 33, 34, 255}));

    // The source region fits exactly, so only the destination, with columns 2 to 5 of 4, is out of
    // range.
    EXPECT_THROW(CopyImageBufferRegion(dst, {2, 2, 0}, 4, 16, src, {}, 5, 20, {4, 4, 1}),
                 std::out_of_range);
    EXPECT_THROW(CopyImageBufferRegion(dst, {}, 4, 16, src, {-1, 0, 0}, 5, 20, {1, 1, 1}),
                 std::out_of_range);
}
