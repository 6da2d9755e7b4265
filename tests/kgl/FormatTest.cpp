/*
 * Checks the arithmetic on formats, textures and vertex layouts, without any graphics device.
 * Tables of cases give the expected attributes and mip sizes, and the sizes in bytes are
 * calculated in two ways and compared. Block-compressed formats are counted in blocks of 4 x 4
 * texels, which explains their sizes.
 */
#include "kestrom/kgl/Format.h"

#include <gtest/gtest.h>

#include "kestrom/kgl/TextureRegion.h"
#include "kestrom/kgl/VertexFormat.h"

using namespace KGL;

TEST(Format, AttributesBelongToTheirNames) {
    const struct {
        Format format;
        // For a compressed format this is the size of a block, not of a texel: 128 bits for
        // ETC2RGBA8.
        uint16_t bitSize;
        ImageFormat imageFormat;
        DataType dataType;
        bool isFloat, isNormalized, isCompressed, hasDepth, hasStencil;
    } cases[] = {
        {Format::R8SInt, 8, ImageFormat::R, DataType::Int8, false, false, false, false, false},
        {Format::RG16Float, 32, ImageFormat::RG, DataType::Float16, true, false, false, false,
         false},
        {Format::RGB32SInt, 96, ImageFormat::RGB, DataType::Int32, false, false, false, false,
         false},
        {Format::RGBA8UNorm, 32, ImageFormat::RGBA, DataType::UInt8, false, true, false, false,
         false},
        {Format::BGRA8UNorm, 32, ImageFormat::BGRA, DataType::UInt8, false, true, false, false,
         false},
        {Format::D16UNorm, 16, ImageFormat::Depth, DataType::UInt16, false, true, false, true,
         false},
        {Format::D24UNormS8UInt, 32, ImageFormat::DepthStencil, DataType::UInt16, false, true,
         false, true, true},
        {Format::D32Float, 32, ImageFormat::Depth, DataType::Float32, false, false, false, true,
         false},
        {Format::ETC2RGBA8, 128, ImageFormat::ETC2RGBA8, DataType::UInt8, false, true, true, false,
         false},
        {Format(200), 0, ImageFormat::Alpha, DataType::Undefined, false, false, false, false,
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.format));
        // A number that names no format, such as 200, gets attributes with a size of 0.
        const FormatAttributes& attribs = GetFormatAttribs(c.format);
        EXPECT_EQ(attribs.bitSize, c.bitSize);
        EXPECT_EQ(attribs.format, c.imageFormat);
        EXPECT_EQ(attribs.dataType, c.dataType);
        // Depth doesn't count as float here: D32Float has the data type Float32 and still expects
        // false.
        EXPECT_EQ(IsFloatFormat(c.format), c.isFloat);
        EXPECT_EQ(IsNormalizedFormat(c.format), c.isNormalized);
        EXPECT_EQ(IsCompressedFormat(c.format), c.isCompressed);
        EXPECT_EQ(IsDepthFormat(c.format), c.hasDepth);
        EXPECT_EQ(IsStencilFormat(c.format), c.hasStencil);
    }
}

// A plain format is as large as its channels in memory.
TEST(Format, SizesAgreeWithImages) {
    // Relies on the plain formats standing together in the enumeration, from the first to the last
    // named here.
    for (auto i = uint32_t(Format::A8UNorm); i <= uint32_t(Format::BGRA8SInt); ++i) {
        const FormatAttributes& attribs = GetFormatAttribs(Format(i));
        EXPECT_EQ(GetMemoryFootprint(Format(i), 10),
                  GetMemoryFootprint(attribs.format, attribs.dataType, 10))
            << i;
    }
    // 16 texels are one block of 8 bytes. Ten don't fill a block, so the answer is 0.
    EXPECT_EQ(GetMemoryFootprint(Format::BC1UNorm, 16), 8u);
    EXPECT_EQ(GetMemoryFootprint(Format::BC1UNorm, 10), 0u);
}

// Each level halves the size, but not below 1: 512 >> 10 would be 0 and becomes 1. Level 11 is
// behind the end of the chain and gives zeros. Layers aren't halved, and a 1D array has them in
// its height: 64 x 4 becomes 32 x 4. Multisampled textures have level 0 only.
TEST(TextureRegion, MipLevelsShrinkPixelsAndKeepLayers) {
    const struct {
        TextureType type;
        Extent3D extent;
        uint32_t level;
        Extent3D expected;
    } cases[] = {
        {TextureType::Texture2D, {1024, 512, 1}, 10, {1, 1, 1}},
        {TextureType::Texture2D, {1024, 512, 1}, 11, {0, 0, 0}},
        {TextureType::Texture2DArray, {64, 64, 6}, 3, {8, 8, 6}},
        {TextureType::Texture1DArray, {64, 4, 1}, 1, {32, 4, 1}},
        {TextureType::Texture3D, {8, 4, 16}, 2, {2, 1, 4}},
        {TextureType::Texture2DMS, {64, 64, 1}, 1, {0, 0, 0}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(GetMipExtent(c.type, c.extent, c.level), c.expected) << int(c.type);

    TextureDescriptor desc = Texture2DArrayDesc(Format::RGBA8UNorm, 4, 4, 3, BindFlags::Sampled);
    // 4, 2 and 1 pixels wide make three levels. With 16, 4 and 1 texels in three layers that is 63
    // in all, and 12 in level 1.
    EXPECT_EQ(NumMipLevels(desc), 3u);
    EXPECT_EQ(NumMipTexels(desc), 3u * (16 + 4 + 1));
    EXPECT_EQ(NumMipTexels(desc, 1), 3u * 4);
    EXPECT_TRUE(MustGenerateMipsOnCreate(desc));
    // Without initial data there is nothing to make the smaller levels from.
    desc.miscFlags |= MiscFlags::NoInitialData;
    EXPECT_FALSE(MustGenerateMipsOnCreate(desc));

    const SubresourceLayout layout = CalcSubresourceLayout(Format::BC1UNorm, {16, 16, 1});
    // 16 pixels are 4 blocks of 8 bytes, so a row of blocks has 32 bytes, and four such rows make
    // 128.
    EXPECT_EQ(layout.rowStride, 32u);
    EXPECT_EQ(layout.layerStride, 128u);
    EXPECT_EQ(layout.dataSize, 128u);
}

TEST(VertexFormat, AppendedAttributesFollowEachOther) {
    VertexFormat format;
    format.AppendAttribute({"position", Format::RG32Float});
    format.AppendAttribute({"color", Format::RGBA8UNorm});
    format.AppendAttribute({"uv", Format::RG32Float});
    // Two floats take 8 bytes and a colour 4. The stride of 20 is known only after the last
    // attribute, so appending has to correct the earlier ones too.
    const uint32_t offsets[] = {0, 8, 12};
    for (uint32_t i = 0; i < 3; ++i) {
        EXPECT_EQ(format.attributes[i].location, i);
        EXPECT_EQ(format.attributes[i].offset, offsets[i]);
        EXPECT_EQ(format.attributes[i].stride, 20u);
    }
    // An attribute may share the bytes of another.
    format.AppendAttribute({"uv2", Format::RG32Float, 9}, true, 12);
    EXPECT_EQ(format.attributes[3].location, 9u);
    // The shared attribute covers bytes 12 to 19, which the stride already includes.
    EXPECT_EQ(format.GetStride(), 20u);
}
