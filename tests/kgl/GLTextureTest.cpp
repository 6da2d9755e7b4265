/*
 * Uploads an image of known texels in every format the type table maps, samples it in a shader and
 * compares the result with a colour worked out on the CPU. sampleOf builds the bytes of one texel
 * or block together with that colour; the first test repeats the bytes over a whole image, draws
 * into a one-pixel float target and reads it back. The second test writes one layer or slice of a
 * mip level, copies it to another texture and builds a further level from it. Both also require
 * that no error lines were logged.
 */
#include <cmath>
#include <cstring>

#include "kestrom/kgl/ImageConversion.h"
#include "kestrom/kgl/gles/GLTypes.h"
#include "tests/kgl/GLFixture.h"

using namespace KGL;

namespace {

using Colour = std::array<double, 4>;

constexpr uint32_t kSize = 12;  // whole blocks of every compressed format but the odd ones

// One texel, or one compressed block, and what a shader must read from it.
struct Sample {
    std::vector<uint8_t> bytes;
    Colour colour;
};

// Stores the value in the byte order of the host. Its width comes from the argument's type, which
// is why callers cast or write 0.5f: a plain 0.5 would add eight bytes instead of four.
template <typename T>
void append(std::vector<uint8_t>& bytes, T value) {
    const auto* first = reinterpret_cast<const uint8_t*>(&value);
    bytes.insert(bytes.end(), first, first + sizeof value);
}

// For the two ETC2 formats, 16 out of 31 widens to 132 in eight bits, and 2 more give 134. With
// alpha, the alpha half of the block comes first: 0x33 is 51, and 51 / 255 is 0.2. Every other
// compressed format gets the last block.
Sample compressedSample(Format format) {
    if (format == Format::ETC2RGB8)  // a base colour of 16, 16, 16 out of 31, and 2 on top
        return {{0x80, 0x80, 0x80, 0x02, 0, 0, 0, 0}, {134 / 255., 134 / 255., 134 / 255., 1}};
    if (format == Format::ETC2RGBA8)
        return {{0x33, 0, 0, 0, 0, 0, 0, 0, 0x80, 0x80, 0x80, 0x02, 0, 0, 0, 0},
                {134 / 255., 134 / 255., 134 / 255., 0.2}};
    // A block of a single colour has the same bits in every size.
    return {{0xFC, 0xFD, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0x40, 0, 0x80, 0xFF, 0xFF},
            {0, 0.25, 0.5, 1}};
}

Sample sampleOf(Format format) {
    const FormatAttributes& attributes = GetFormatAttribs(format);
    if (IsCompressedFormat(format)) return compressedSample(format);
    if (format == Format::D24UNormS8UInt) {
        Sample sample{{}, {0.5, 0, 0, 1}};
        // Depth takes the upper 24 bits and stencil the lower 8, so this is 0x800000 out of
        // 0xFFFFFF, about 0.5, with stencil 0.
        append(sample.bytes, uint32_t(0x80000000));
        return sample;
    }
    if (format == Format::D32Float || format == Format::D32FloatS8X24UInt) {
        Sample sample{{}, {0.5, 0, 0, 1}};
        append(sample.bytes, 0.5f);
        // The stencil word makes the texel eight bytes long. Sampling returns depth, so the 7 must
        // not turn up in the colour.
        if (IsStencilFormat(format)) append(sample.bytes, uint32_t(7));
        return sample;
    }

    Sample sample{{}, {0, 0, 0, 1}};
    const bool normalized = attributes.flags & FormatFlags::IsNormalized;
    std::vector<double> channels;
    for (int i = 0; i < attributes.components; ++i) {
        // Gives 20, 45, 70 and 95: all different, so that swapped channels show, and all below
        // 128, so that int8_t holds them.
        const int value = 20 + 25 * i;
        const auto integer = [&](auto stored) {
            append(sample.bytes, stored);
            // A normalized channel reads as a fraction of its type's largest value: 20 becomes 20
            // / 255 in uint8_t but 20 / 127 in int8_t. Other integers are read as they are.
            channels.push_back(
                normalized ? value / double(std::numeric_limits<decltype(stored)>::max()) : value);
        };
        switch (attributes.dataType) {
            case DataType::Int8:
                integer(int8_t(value));
                break;
            case DataType::UInt8:
                integer(uint8_t(value));
                break;
            case DataType::Int16:
                integer(int16_t(value));
                break;
            case DataType::UInt16:
                integer(uint16_t(value));
                break;
            case DataType::Int32:
                integer(int32_t(value));
                break;
            case DataType::UInt32:
                integer(uint32_t(value));
                break;
            case DataType::Float16:
                // Quarters such as 11.25 fit a half float exactly, so the compression loses
                // nothing here.
                append(sample.bytes, CompressFloat16(value / 4.f));
                channels.push_back(value / 4.);
                break;
            default:
                append(sample.bytes, value / 4.f);
                channels.push_back(value / 4.);
        }
    }
    // Sampling turns sRGB into linear values: 20 / 255, about 0.078, becomes about 0.007. Alpha is
    // linear already and stays out of the loop, which needs at least three channels.
    if (attributes.flags & FormatFlags::IsColorSpace_sRGB)
        for (size_t i = 0; i < 3; ++i)
            channels[i] = channels[i] <= 0.04045 ? channels[i] / 12.92
                                                 : std::pow((channels[i] + 0.055) / 1.055, 2.4);
    switch (attributes.format) {
        case ImageFormat::Alpha:
            return {sample.bytes, {0, 0, 0, channels[0]}};
        case ImageFormat::Luminance:
            return {sample.bytes, {channels[0], channels[0], channels[0], 1}};
        case ImageFormat::BGRA:
            // The bytes lie blue first but the shader reads red first, so only the expected colour
            // is swapped.
            std::swap(channels[0], channels[2]);
            break;
        default:
            break;
    }
    // Channels the format lacks keep their defaults: a two-channel texel reads as its two values,
    // then 0 and 1.
    std::ranges::copy(channels, sample.colour.begin());
    return sample;
}

}  // namespace

// Whatever the type table knows must come back from a shader as it was uploaded.
TEST(GLTexture, EveryFormatUploadsAndSamples) {
    const ErrorLines errors;
    const GLDevice device;
    // A float target keeps integer values up to 95, which a normalized one would clamp to 1.
    RenderTarget* target = device.target(device.texture(Format::RGBA32Float, 1, 1));
    // The sampler type must agree with the kind of texture, hence one pipeline for each kind. All
    // texels are alike, so filtering at the centre cannot change the value.
    const auto pipelineFor = [&](const char* sampler) {
        return device.pass("uniform highp " + std::string(sampler) +
                           " picture; out vec4 colour;"
                           "void main() { colour = vec4(texture(picture, vec2(0.5))); }");
    };
    PipelineState* floats = pipelineFor("sampler2D");
    PipelineState* signedIntegers = pipelineFor("isampler2D");
    PipelineState* unsignedIntegers = pipelineFor("usampler2D");

    int supported = 0;
    for (int value = 1; value <= int(Format::ETC2RGBA8); ++value) {
        const auto format = Format(value);
        SCOPED_TRACE("format " + std::to_string(value));
        if (GLTypes::InternalFormatMapOrZero(format) == 0) {
            EXPECT_THROW(device.texture(format, kSize, kSize), std::invalid_argument);
            continue;
        }
        ++supported;
        const FormatAttributes& attributes = GetFormatAttribs(format);
        const auto [texel, colour] = sampleOf(format);
        ASSERT_EQ(texel.size(), attributes.bitSize / 8u);
        // Rounds up, since a partly covered block is still stored whole: a side of 5 needs 3
        // blocks for 12 texels, a side of 8 needs 2.
        const auto blocks = [](uint32_t side) { return (kSize + side - 1) / side; };
        std::vector<uint8_t> image;
        for (uint32_t i = 0; i < blocks(attributes.blockWidth) * blocks(attributes.blockHeight);
             ++i)
            image.insert(image.end(), texel.begin(), texel.end());
        TextureDescriptor desc = Texture2DDesc(format, kSize, kSize, BindFlags::Sampled);
        // The image holds the top level only.
        desc.mipLevels = 1;
        const SrcImageDescriptor source{attributes.format, attributes.dataType, image.data(),
                                        image.size()};
        Texture* texture = device.renderSystem->CreateTexture(desc, &source);
        EXPECT_EQ(texture->GetFormat(), format);

        const bool integer = (attributes.flags & FormatFlags::IsInteger) &&
                             !(attributes.flags & FormatFlags::IsNormalized);
        PipelineState* pipeline = !integer                             ? floats
                                  : IsIntDataType(attributes.dataType) ? signedIntegers
                                                                       : unsignedIntegers;
        device.commands->SetViewport({0, 0, 1, 1});
        device.commands->BeginRenderPass(*target);
        device.commands->SetPipelineState(*pipeline);
        device.commands->SetResource(*texture, 0, BindFlags::Sampled);
        device.commands->Draw(3, 0);
        const std::vector<float> read = device.pixels<float>(*target, GL_RGBA, GL_FLOAT);
        // The tolerance is about two and a half steps of an 8-bit channel, yet far too small to
        // hide a wrong integer.
        for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(read[i], colour[i], 1e-2) << "channel " << i;
        device.renderSystem->Release(*texture);
        EXPECT_EQ(errors.lines(), std::vector<std::string>());
        // Cleared for each format, so that an error is not reported again under the next one.
        errors.lines().clear();
    }
    // Unmapped formats are skipped above, so without this bound an empty table would pass.
    EXPECT_GE(supported, 61);
}

// One image out of each kind of texture is written, copied and read; its neighbours stay black.
TEST(GLTexture, ImagesOfEveryTypeAreWrittenCopiedAndRead) {
    const ErrorLines errors;
    const GLDevice device;
    constexpr uint64_t flags = BindFlags::Sampled | BindFlags::ColorAttachment;
    const TextureDescriptor types[] = {
        Texture2DDesc(Format::RGBA8UNorm, 8, 8, flags),
        Texture3DDesc(Format::RGBA8UNorm, 8, 8, 16, flags),
        TextureCubeDesc(Format::RGBA8UNorm, 8, 8, flags),
        Texture2DArrayDesc(Format::RGBA8UNorm, 8, 8, 5, flags),
    };
    // Attaches a single level and layer to a temporary target and returns its first pixel. For a
    // volume the layer is the slice.
    const auto read = [&](Texture& texture, uint32_t level, uint32_t layer) {
        const Extent3D size = texture.GetMipExtent(level);
        RenderTarget* target = device.renderSystem->CreateRenderTarget(
            {.resolution = {size.width, size.height},
             .attachments = {{AttachmentType::Color, &texture, level, layer}}});
        const std::vector<uint8_t> pixels = device.pixels(*target);
        device.renderSystem->Release(*target);
        return std::vector(pixels.begin(), pixels.begin() + 4);
    };
    const std::vector<uint8_t> black(4), colour{10, 20, 30, 40};
    std::vector<uint8_t> image;
    for (int i = 0; i < 16; ++i) image.insert(image.end(), colour.begin(), colour.end());

    for (const TextureDescriptor& desc : types) {
        SCOPED_TRACE("type " + std::to_string(int(desc.type)));
        // Large enough for the biggest type, the volume of 16 slices; the others need fewer bytes.
        const std::vector<uint8_t> nothing(8 * 8 * 16 * 4);
        const SrcImageDescriptor start{ImageFormat::RGBA, DataType::UInt8, nothing.data(),
                                       nothing.size()};
        Texture* texture = device.renderSystem->CreateTexture(desc, &start);
        Texture* copy = device.renderSystem->CreateTexture(desc, &start);
        // Layer 3 has a neighbour 4 in every layered type: a cube has 6 faces, the array 5 layers,
        // and the volume still 8 slices at level 1.
        const uint32_t layer = desc.type == TextureType::Texture2D ? 0 : 3;
        const bool volume = desc.type == TextureType::Texture3D;
        device.renderSystem->WriteTexture(
            *texture,
            {{.baseArrayLayer = layer, .baseMipLevel = 1},
             {0, 0, volume ? int(layer) : 0},
             {4, 4, 1}},
            {ImageFormat::RGBA, DataType::UInt8, image.data(), image.size()});
        // A volume finds its slice through the z offset, the cube and the array through the layer.
        const TextureLocation place{{0, 0, volume ? int(layer) : 0}, layer, 1};
        device.commands->CopyTexture(*copy, place, *texture, place, {4, 4, 1});
        EXPECT_EQ(read(*copy, 1, layer), colour);
        EXPECT_EQ(read(*copy, 0, layer), black);
        // A plain 2D texture has no second layer, so asking for layer 1 still reads the image
        // itself.
        EXPECT_EQ(read(*copy, 1, layer + 1), layer == 0 ? colour : black);

        device.commands->GenerateMips(
            *copy, {.baseArrayLayer = layer, .baseMipLevel = 1, .numMipLevels = 2});
        // Halving the volume's depth merges slices 2 and 3 into slice 1, so slice 0 of level 2
        // comes from the black slices 0 and 1.
        EXPECT_EQ(read(*copy, 2, volume ? 0 : layer), volume ? black : colour);
    }
    EXPECT_EQ(errors.lines(), std::vector<std::string>());
}
