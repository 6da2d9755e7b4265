/*
 * Translates the engine's enums into OpenGL ES words and some of them back. Small enums index a
 * table by their value, pixel formats are searched in one table that serves both directions, and a
 * few runs of consecutive GL words are computed. A value without a counterpart mostly throws
 * through ThrowMapFailed(), but some functions answer with zero, Undefined or a default, so
 * callers have to know which kind they use. Nothing here calls OpenGL or keeps state.
 */
#include "kestrom/kgl/gles/GLTypes.h"

#include <GLES2/gl2ext.h>

#include <algorithm>
#include <iterator>
#include <stdexcept>
#include <string>

namespace KGL::GLTypes {

namespace {

constexpr GLenum kNone = ~0u;  // 0 is a word of OpenGL's, such as GL_POINTS

// The value is the index, so each table has to follow the order of its enum, with kNone in the
// gaps. Values past the end and gaps both throw; a negative value turns into a huge index and
// throws as well.
template <typename Enum, std::size_t Size>
GLenum lookUp(const GLenum (&words)[Size], Enum value, const char* typeName) {
    const auto index = static_cast<std::size_t>(value);
    if (index >= Size || words[index] == kNone) ThrowMapFailed(typeName);
    return words[index];
}

struct FormatWords {
    Format format;
    // The layout of pixels handed to an upload; `texture` is the internal format they are stored
    // in. Compressed formats have one word for both.
    GLenum pixels;
    GLenum texture;
};

// Sorted by format. Alpha and luminance are kept in the red channel and read through a swizzle; the
// pixels of BGRA formats are reordered before they get here.
constexpr FormatWords kFormats[] = {
    {Format::A8UNorm, GL_RED, GL_R8},
    {Format::L8UNorm, GL_RED, GL_R8},
    {Format::R8UNorm, GL_RED, GL_R8},
    {Format::R8SNorm, GL_RED, GL_R8_SNORM},
    {Format::R8UInt, GL_RED_INTEGER, GL_R8UI},
    {Format::R8SInt, GL_RED_INTEGER, GL_R8I},
    {Format::R16UNorm, GL_RED, GL_R16_EXT},
    {Format::R16UInt, GL_RED_INTEGER, GL_R16UI},
    {Format::R16SInt, GL_RED_INTEGER, GL_R16I},
    {Format::R16Float, GL_RED, GL_R16F},
    {Format::R32UInt, GL_RED_INTEGER, GL_R32UI},
    {Format::R32SInt, GL_RED_INTEGER, GL_R32I},
    {Format::R32Float, GL_RED, GL_R32F},
    {Format::RG8UNorm, GL_RG, GL_RG8},
    {Format::RG8SNorm, GL_RG, GL_RG8_SNORM},
    {Format::RG8UInt, GL_RG_INTEGER, GL_RG8UI},
    {Format::RG8SInt, GL_RG_INTEGER, GL_RG8I},
    {Format::RG16UNorm, GL_RG, GL_RG16_EXT},
    {Format::RG16UInt, GL_RG_INTEGER, GL_RG16UI},
    {Format::RG16SInt, GL_RG_INTEGER, GL_RG16I},
    {Format::RG16Float, GL_RG, GL_RG16F},
    {Format::RG32UInt, GL_RG_INTEGER, GL_RG32UI},
    {Format::RG32SInt, GL_RG_INTEGER, GL_RG32I},
    {Format::RG32Float, GL_RG, GL_RG32F},
    {Format::RGB8UNorm, GL_RGB, GL_RGB8},
    {Format::RGB8UNorm_sRGB, GL_RGB, GL_SRGB8},
    {Format::RGB8SNorm, GL_RGB, GL_RGB8_SNORM},
    {Format::RGB8UInt, GL_RGB_INTEGER, GL_RGB8UI},
    {Format::RGB8SInt, GL_RGB_INTEGER, GL_RGB8I},
    {Format::RGB16UInt, GL_RGB_INTEGER, GL_RGB16UI},
    {Format::RGB16SInt, GL_RGB_INTEGER, GL_RGB16I},
    {Format::RGB16Float, GL_RGB, GL_RGB16F},
    {Format::RGB32UInt, GL_RGB_INTEGER, GL_RGB32UI},
    {Format::RGB32SInt, GL_RGB_INTEGER, GL_RGB32I},
    {Format::RGB32Float, GL_RGB, GL_RGB32F},
    {Format::RGBA8UNorm, GL_RGBA, GL_RGBA8},
    {Format::RGBA8UNorm_sRGB, GL_RGBA, GL_SRGB8_ALPHA8},
    {Format::RGBA8SNorm, GL_RGBA, GL_RGBA8_SNORM},
    {Format::RGBA8UInt, GL_RGBA_INTEGER, GL_RGBA8UI},
    {Format::RGBA8SInt, GL_RGBA_INTEGER, GL_RGBA8I},
    {Format::RGBA16UInt, GL_RGBA_INTEGER, GL_RGBA16UI},
    {Format::RGBA16SInt, GL_RGBA_INTEGER, GL_RGBA16I},
    {Format::RGBA16Float, GL_RGBA, GL_RGBA16F},
    {Format::RGBA32UInt, GL_RGBA_INTEGER, GL_RGBA32UI},
    {Format::RGBA32SInt, GL_RGBA_INTEGER, GL_RGBA32I},
    {Format::RGBA32Float, GL_RGBA, GL_RGBA32F},
    {Format::BGRA8UNorm, GL_RGBA, GL_RGBA8},
    {Format::BGRA8UNorm_sRGB, GL_RGBA, GL_SRGB8_ALPHA8},
    {Format::BGRA8SNorm, GL_RGBA, GL_RGBA8_SNORM},
    {Format::BGRA8UInt, GL_RGBA_INTEGER, GL_RGBA8UI},
    {Format::BGRA8SInt, GL_RGBA_INTEGER, GL_RGBA8I},
    {Format::D16UNorm, GL_DEPTH_COMPONENT, GL_DEPTH_COMPONENT16},
    {Format::D24UNormS8UInt, GL_DEPTH_STENCIL, GL_DEPTH24_STENCIL8},
    {Format::D32Float, GL_DEPTH_COMPONENT, GL_DEPTH_COMPONENT32F},
    {Format::D32FloatS8X24UInt, GL_DEPTH_STENCIL, GL_DEPTH32F_STENCIL8},
    {Format::ASTC4x4, GL_COMPRESSED_RGBA_ASTC_4x4, GL_COMPRESSED_RGBA_ASTC_4x4},
    {Format::ASTC5x5, GL_COMPRESSED_RGBA_ASTC_5x5, GL_COMPRESSED_RGBA_ASTC_5x5},
    {Format::ASTC6x6, GL_COMPRESSED_RGBA_ASTC_6x6, GL_COMPRESSED_RGBA_ASTC_6x6},
    {Format::ASTC8x8, GL_COMPRESSED_RGBA_ASTC_8x8, GL_COMPRESSED_RGBA_ASTC_8x8},
    {Format::ASTC10x10, GL_COMPRESSED_RGBA_ASTC_10x10, GL_COMPRESSED_RGBA_ASTC_10x10},
    {Format::ASTC12x12, GL_COMPRESSED_RGBA_ASTC_12x12, GL_COMPRESSED_RGBA_ASTC_12x12},
    {Format::ETC2RGB8, GL_COMPRESSED_RGB8_ETC2, GL_COMPRESSED_RGB8_ETC2},
    {Format::ETC2RGBA8, GL_COMPRESSED_RGBA8_ETC2_EAC, GL_COMPRESSED_RGBA8_ETC2_EAC},
};

// A binary search, so a row out of order could make formats impossible to find. For a missing
// format the search stops at the next greater row or the end, hence the comparison afterwards; the
// answer is then null.
const FormatWords* findFormat(Format format) {
    const auto found = std::ranges::lower_bound(kFormats, format, {}, &FormatWords::format);
    return found != std::end(kFormats) && found->format == format ? found : nullptr;
}

struct UniformWord {
    GLenum word;
    UniformType type;
};

// Searched from front to back by GL word, so the order is free. Every sampler word gives the same
// type, which is why this table can't be used the other way round.
constexpr UniformWord kUniformTypes[] = {
    {GL_FLOAT, UniformType::Float1},
    {GL_FLOAT_VEC2, UniformType::Float2},
    {GL_FLOAT_VEC3, UniformType::Float3},
    {GL_FLOAT_VEC4, UniformType::Float4},
    {GL_INT, UniformType::Int1},
    {GL_INT_VEC2, UniformType::Int2},
    {GL_INT_VEC3, UniformType::Int3},
    {GL_INT_VEC4, UniformType::Int4},
    {GL_UNSIGNED_INT, UniformType::UInt1},
    {GL_UNSIGNED_INT_VEC2, UniformType::UInt2},
    {GL_UNSIGNED_INT_VEC3, UniformType::UInt3},
    {GL_UNSIGNED_INT_VEC4, UniformType::UInt4},
    {GL_BOOL, UniformType::Bool1},
    {GL_BOOL_VEC2, UniformType::Bool2},
    {GL_BOOL_VEC3, UniformType::Bool3},
    {GL_BOOL_VEC4, UniformType::Bool4},
    {GL_FLOAT_MAT2, UniformType::Float2x2},
    {GL_FLOAT_MAT2x3, UniformType::Float2x3},
    {GL_FLOAT_MAT2x4, UniformType::Float2x4},
    {GL_FLOAT_MAT3x2, UniformType::Float3x2},
    {GL_FLOAT_MAT3, UniformType::Float3x3},
    {GL_FLOAT_MAT3x4, UniformType::Float3x4},
    {GL_FLOAT_MAT4x2, UniformType::Float4x2},
    {GL_FLOAT_MAT4x3, UniformType::Float4x3},
    {GL_FLOAT_MAT4, UniformType::Float4x4},
    {GL_SAMPLER_2D, UniformType::Sampler},
    {GL_SAMPLER_3D, UniformType::Sampler},
    {GL_SAMPLER_CUBE, UniformType::Sampler},
    {GL_SAMPLER_2D_SHADOW, UniformType::Sampler},
    {GL_SAMPLER_2D_ARRAY, UniformType::Sampler},
    {GL_SAMPLER_2D_ARRAY_SHADOW, UniformType::Sampler},
    {GL_SAMPLER_CUBE_SHADOW, UniformType::Sampler},
    {GL_INT_SAMPLER_2D, UniformType::Sampler},
    {GL_INT_SAMPLER_3D, UniformType::Sampler},
    {GL_INT_SAMPLER_CUBE, UniformType::Sampler},
    {GL_INT_SAMPLER_2D_ARRAY, UniformType::Sampler},
    {GL_UNSIGNED_INT_SAMPLER_2D, UniformType::Sampler},
    {GL_UNSIGNED_INT_SAMPLER_3D, UniformType::Sampler},
    {GL_UNSIGNED_INT_SAMPLER_2D_ARRAY, UniformType::Sampler},
};

}  // namespace

// Never returns normally; functions such as Map(ShaderType) end with it in place of a return.
void ThrowMapFailed(const char* typeName) {
    throw std::invalid_argument(std::string("failed to map <KGL::") + typeName +
                                "> to OpenGL parameter");
}

GLenum Map(DataType dataType) {
    static constexpr GLenum words[] = {kNone,           GL_BYTE,           GL_UNSIGNED_BYTE,
                                       GL_SHORT,        GL_UNSIGNED_SHORT, GL_INT,
                                       GL_UNSIGNED_INT, GL_HALF_FLOAT,     GL_FLOAT};
    return lookUp(words, dataType, "DataType");
}

// Alpha, BGR and BGRA have no case here: storedOrder() in GLTexture.cpp replaces them with R, RGB
// and RGBA before it asks. `integer` makes no difference to the depth formats.
GLenum Map(ImageFormat format, bool integer) {
    switch (format) {
        case ImageFormat::Luminance:
            return integer ? GL_RED_INTEGER : GL_LUMINANCE;
        case ImageFormat::R:
            return integer ? GL_RED_INTEGER : GL_RED;
        case ImageFormat::RG:
            return integer ? GL_RG_INTEGER : GL_RG;
        case ImageFormat::RGB:
            return integer ? GL_RGB_INTEGER : GL_RGB;
        case ImageFormat::RGBA:
            return integer ? GL_RGBA_INTEGER : GL_RGBA;
        case ImageFormat::Depth:
            return GL_DEPTH_COMPONENT;
        case ImageFormat::DepthStencil:
            return GL_DEPTH_STENCIL;
        default:
            break;
    }
    static constexpr GLenum compressed[] = {
        GL_COMPRESSED_RGBA_ASTC_4x4, GL_COMPRESSED_RGBA_ASTC_5x5,   GL_COMPRESSED_RGBA_ASTC_6x6,
        GL_COMPRESSED_RGBA_ASTC_8x8, GL_COMPRESSED_RGBA_ASTC_10x10, GL_COMPRESSED_RGBA_ASTC_12x12,
        GL_COMPRESSED_RGB8_ETC2,     GL_COMPRESSED_RGBA8_ETC2_EAC};
    // Compressed formats have no integer variant, so asking for one is an error, like any format
    // below the first compressed one.
    if (integer || format < ImageFormat::ASTC4x4) ThrowMapFailed("ImageFormat");
    // Counted from ASTC4x4, in the order of the enum: the value two above it reads
    // GL_COMPRESSED_RGBA_ASTC_6x6, and one more than seven above it throws.
    return lookUp(compressed, int(format) - int(ImageFormat::ASTC4x4), "ImageFormat");
}

GLenum Map(TextureType type) {
    // Values 0 and 4 are gaps and throw, as does anything above 5.
    static constexpr GLenum words[] = {
        kNone, GL_TEXTURE_2D, GL_TEXTURE_3D, GL_TEXTURE_CUBE_MAP, kNone, GL_TEXTURE_2D_ARRAY};
    return lookUp(words, type, "TextureType");
}

GLenum Map(TextureSwizzle swizzle) {
    static constexpr GLenum words[] = {GL_ZERO, GL_ONE, GL_RED, GL_GREEN, GL_BLUE, GL_ALPHA};
    return lookUp(words, swizzle, "TextureSwizzle");
}

GLenum Map(SamplerAddressMode mode) {
    static constexpr GLenum words[] = {GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE};
    return lookUp(words, mode, "SamplerAddressMode");
}

GLenum Map(SamplerFilter filter) {
    static constexpr GLenum words[] = {GL_NEAREST, GL_LINEAR};
    return lookUp(words, filter, "SamplerFilter");
}

GLenum Map(SamplerFilter minFilter, SamplerFilter mipMapFilter) {
    // Checked by hand because the sum below would turn a larger value into some other word without
    // complaint.
    if (minFilter > SamplerFilter::Linear || mipMapFilter > SamplerFilter::Linear)
        ThrowMapFailed("Min/MipMap SamplerFilter");
    // The four words are consecutive: a linear minifying filter adds 1, a linear filter between
    // levels adds 2. Nearest with linear between levels gives 0 + 2, which is
    // GL_NEAREST_MIPMAP_LINEAR.
    return GL_NEAREST_MIPMAP_NEAREST + GLenum(minFilter) + 2 * GLenum(mipMapFilter);
}

GLenum Map(CompareOp op) {
    // The eight comparison words run on from GL_NEVER in the order of the enum, so value 1 gives
    // GL_LESS. A value out of range also gives GL_LESS, OpenGL's default for the depth test, and
    // doesn't throw.
    return op <= CompareOp::AlwaysPass ? GL_NEVER + GLenum(op) : GL_LESS;
}

GLenum Map(StencilOp op) {
    static constexpr GLenum words[] = {GL_KEEP, GL_ZERO,   GL_REPLACE,   GL_INCR,
                                       GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
    return lookUp(words, op, "StencilOp");
}

GLenum Map(StencilFace face) {
    static constexpr GLenum words[] = {GL_FRONT_AND_BACK, GL_FRONT, GL_BACK};
    return lookUp(words, face, "StencilFace");
}

GLenum Map(BlendOp op) {
    static constexpr GLenum words[] = {GL_ZERO,
                                       GL_ONE,
                                       GL_SRC_COLOR,
                                       GL_ONE_MINUS_SRC_COLOR,
                                       GL_SRC_ALPHA,
                                       GL_ONE_MINUS_SRC_ALPHA,
                                       GL_DST_COLOR,
                                       GL_ONE_MINUS_DST_COLOR,
                                       GL_DST_ALPHA,
                                       GL_ONE_MINUS_DST_ALPHA,
                                       GL_SRC_ALPHA_SATURATE,
                                       GL_CONSTANT_COLOR,
                                       GL_ONE_MINUS_CONSTANT_COLOR};
    return lookUp(words, op, "BlendOp");
}

GLenum Map(BlendArithmetic arithmetic) {
    static constexpr GLenum words[] = {GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT,
                                       GL_MIN, GL_MAX};
    const auto index = std::size_t(arithmetic);
    // Unlike lookUp(), an unknown value falls back to plain addition, the default of OpenGL.
    return index < std::size(words) ? words[index] : GL_FUNC_ADD;
}

GLenum Map(CullMode mode) {
    // The first entry is a valid answer and no gap: OpenGL has no face word for culling nothing,
    // so 0 comes back without an exception.
    static constexpr GLenum words[] = {0, GL_FRONT, GL_BACK};
    return lookUp(words, mode, "CullMode");
}

GLenum Map(ShaderType type) {
    if (type == ShaderType::Vertex) return GL_VERTEX_SHADER;
    if (type == ShaderType::Fragment) return GL_FRAGMENT_SHADER;
    // No other shader stage has a word here, so all of them throw.
    ThrowMapFailed("ShaderType");
}

GLenum ToDrawMode(PrimitiveTopology topology) {
    // Values 4 and 5 can't be drawn through this table and throw. GL_POINTS is itself 0, so a zero
    // can't serve as the mark for a gap.
    static constexpr GLenum words[] = {GL_POINTS,      GL_LINES, GL_LINE_STRIP, GL_LINE_LOOP,
                                       kNone,          kNone,    GL_TRIANGLES,  GL_TRIANGLE_STRIP,
                                       GL_TRIANGLE_FAN};
    return lookUp(words, topology, "PrimitiveTopology");
}

// Gives the basic primitive that a topology is made of, so strips, loops and fans fall together
// with their plain form. The ranges depend on the numbering of the enum: a line strip is 2 and
// gives GL_LINES, a triangle fan is 8 and gives GL_TRIANGLES.
GLenum ToPrimitiveMode(PrimitiveTopology topology) {
    const auto value = static_cast<uint32_t>(topology);
    if (value == 0) return GL_POINTS;
    if (value <= 5) return GL_LINES;
    if (value <= 10) return GL_TRIANGLES;
    if (IsPrimitiveTopologyPatches(topology)) return 0;
    ThrowMapFailed("PrimitiveTopology");
}

GLenum ToTextureCubeMap(unsigned int layer) {
    // The six face words are consecutive, and layers beyond the first cube wrap round: layer 8
    // gives 8 % 6 = 2, the positive Y face.
    return GL_TEXTURE_CUBE_MAP_POSITIVE_X + layer % 6;
}

GLenum ToColorAttachment(unsigned int index) {
    // Attachment words are consecutive as well; an index of 8 or more gives 0, which is GL_NONE.
    return index < 8 ? GL_COLOR_ATTACHMENT0 + index : 0;
}

// For callers that can live with a missing format, such as IsIntegerTypedFormat(). Zero is free as
// an answer because no row of the table holds it; MapFormat() is the form that throws.
GLenum FormatMapOrZero(Format format) {
    const FormatWords* found = findFormat(format);
    return found ? found->pixels : 0;
}

GLenum InternalFormatMapOrZero(Format format) {
    const FormatWords* found = findFormat(format);
    return found ? found->texture : 0;
}

GLenum MapFormat(Format format) {
    const GLenum word = FormatMapOrZero(format);
    // The throwing call has no value, so the comma supplies a 0 that gives both branches a number;
    // it is never returned.
    return word ? word : (ThrowMapFailed("Format"), 0);
}

GLenum MapInternalFormat(Format format) {
    const GLenum word = InternalFormatMapOrZero(format);
    return word ? word : (ThrowMapFailed("InternalFormat"), 0);
}

DataType UnmapDataType(GLenum dataType) {
    // Asks Map() for each type in turn and compares. It starts at Int8, as the first table entry
    // is a gap and Map() would throw on it.
    for (int type = int(DataType::Int8); type <= int(DataType::Float32); ++type)
        if (Map(DataType(type)) == dataType) return DataType(type);
    throw std::invalid_argument("failed to unmap <KGL::DataType> from OpenGL parameter");
}

Format UnmapFormat(GLenum internalFormat) {
    // Unsized words don't stand in the texture column and get a fixed sized format here. GL_R8 is
    // caught here too, because the search below would stop at its first row, A8UNorm.
    switch (internalFormat) {
        case GL_RED:
        case GL_R8:
            return Format::R8UNorm;  // alpha and luminance are stored so, too
        case GL_LUMINANCE:
            return Format::L8UNorm;
        case GL_RG:
            return Format::RG8UNorm;
        case GL_RGB:
            return Format::RGB8UNorm;
        case GL_RGBA:
            return Format::RGBA8UNorm;
        case GL_DEPTH_COMPONENT:
            return Format::D32Float;
        case GL_DEPTH_STENCIL:
            return Format::D24UNormS8UInt;
        default:
            break;
    }
    // The first row wins when formats share a word: GL_RGBA8 gives RGBA8UNorm and not BGRA8UNorm,
    // which stands further down. The column isn't sorted, so this search is linear, and an unknown
    // word gives Undefined.
    const auto found = std::ranges::find(kFormats, internalFormat, &FormatWords::texture);
    return found != std::end(kFormats) ? found->format : Format::Undefined;
}

UniformType UnmapUniformType(GLenum type) {
    const auto* found = std::ranges::find(kUniformTypes, type, &UniformWord::word);
    // Unknown words give Undefined instead of an exception.
    return found != std::end(kUniformTypes) ? found->type : UniformType::Undefined;
}

bool IsIntegerTypedFormat(GLenum internalFormat) {
    // Goes from the internal format to a Format and on to its pixel word: GL_RGBA8UI gives
    // RGBA8UInt, then GL_RGBA_INTEGER, so true. An unknown word becomes Undefined, then 0, so
    // false. Rows that share an internal format also share the pixel word, so it doesn't matter
    // which one is found.
    switch (FormatMapOrZero(UnmapFormat(internalFormat))) {
        case GL_RED_INTEGER:
        case GL_RG_INTEGER:
        case GL_RGB_INTEGER:
        case GL_RGBA_INTEGER:
            return true;
        default:
            return false;
    }
}

}  // namespace KGL::GLTypes
