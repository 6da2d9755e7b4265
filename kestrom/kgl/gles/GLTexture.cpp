/*
 * Creates OpenGL ES textures and renderbuffers, fills them from CPU memory or buffers, copies
 * between them and builds their mip levels. Construction settles the format and the kind of object
 * first, then allocates fixed storage, sets the sampling and writes the image or the clear value.
 * Writes of pixels all end in TextureSubImage(), which has pixelsFor() translate the source into
 * words and a channel order that OpenGL accepts. Copies and partial mip chains go through
 * temporary framebuffers instead. Most GL calls here act on the texture that is bound, so binding
 * through the state manager comes before them.
 */
#include "kestrom/kgl/gles/GLTexture.h"

#include <cmath>
#include <cstring>
#include <stdexcept>
#include <vector>

#include "kestrom/kgl/Except.h"
#include "kestrom/kgl/ImageConversion.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/kgl/gles/GLFramebuffer.h"
#include "kestrom/kgl/gles/GLTypes.h"

namespace KGL {

namespace {

// A renderbuffer can't be sampled, uploaded to or given mips, so it is chosen only when the known
// usage flags come down to exactly one attachment flag. ColorAttachment alone qualifies;
// ColorAttachment with CopySrc makes a texture.
bool isRenderbuffer(const TextureDescriptor& desc) {
    constexpr uint64_t usage = BindFlags::Sampled | BindFlags::Storage |
                               BindFlags::ColorAttachment | BindFlags::DepthStencilAttachment |
                               BindFlags::CopySrc | BindFlags::CopyDst;
    const uint64_t flags = desc.bindFlags & usage;
    const bool flat = desc.type == TextureType::Texture2D || desc.type == TextureType::Texture2DMS;
    return flat && desc.mipLevels == 1 && (desc.miscFlags & MiscFlags::NoInitialData) &&
           (flags == BindFlags::DepthStencilAttachment || flags == BindFlags::ColorAttachment);
}

// A depth format that is drawn into as a colour needs a colour format.
Format suitableFormat(const TextureDescriptor& desc) {
    if (desc.bindFlags & BindFlags::ColorAttachment) {
        if (desc.format == Format::D16UNorm) return Format::R16UNorm;
        if (desc.format == Format::D32Float) return Format::R32Float;
    }
    return desc.format;
}

// A type without a GL word throws inside Map(), so only GL_TEXTURE_2D reaches the default case.
// Renderbuffers never get here and keep the default of target_.
GLTextureTarget textureTarget(TextureType type) {
    switch (GLTypes::Map(type)) {
        case GL_TEXTURE_3D:
            return GLTextureTarget::Texture3D;
        case GL_TEXTURE_2D_ARRAY:
            return GLTextureTarget::Texture2DArray;
        case GL_TEXTURE_CUBE_MAP:
            return GLTextureTarget::TextureCubeMap;
        default:
            return GLTextureTarget::Texture2D;
    }
}

// The channel order that OpenGL stores pixels of another order in.
ImageFormat storedOrder(ImageFormat format) {
    switch (format) {
        case ImageFormat::Alpha:
        case ImageFormat::Luminance:
            return ImageFormat::R;
        case ImageFormat::BGR:
            return ImageFormat::RGB;
        case ImageFormat::BGRA:
        case ImageFormat::ARGB:
        case ImageFormat::ABGR:
            return ImageFormat::RGBA;
        default:
            return format;
    }
}

// Pixels in CPU memory in a form that OpenGL takes.
struct Pixels {
    GLenum format;
    GLenum type;
    // Points either at the caller's memory or into `reordered`, so it is good only while both
    // live. With an unpack buffer bound it is an offset and must not be read.
    const void* data;
    ByteBuffer reordered;
};

Pixels pixelsFor(Format texture, const SrcImageDescriptor& image) {
    // Packed depth-stencil pixels have a type word of their own that no DataType maps to, so the
    // image's own format and type are not consulted.
    if (texture == Format::D24UNormS8UInt)
        return {GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, image.data, {}};
    if (texture == Format::D32FloatS8X24UInt)
        return {GL_DEPTH_STENCIL, GL_FLOAT_32_UNSIGNED_INT_24_8_REV, image.data, {}};
    const ImageFormat order = storedOrder(image.format);
    // Decided by the texture and not by the image: OpenGL takes only the _INTEGER pixel formats
    // for integer textures and refuses them for the others.
    const bool integer = GLTypes::IsIntegerTypedFormat(GLTypes::MapInternalFormat(texture));
    Pixels pixels{GLTypes::Map(order, integer), GLTypes::Map(image.dataType), image.data, {}};
    // Alpha and luminance are one channel under another name, so their bytes go up as they are. A
    // BGRA image does have to be rearranged into a new buffer.
    if (order != image.format && order != ImageFormat::R) {
        pixels.reordered = ConvertImageBuffer(image, order, image.dataType, kMaxThreadCount);
        pixels.data = pixels.reordered.get();
    }
    return pixels;
}

// One texel that holds the clear value, in the form that pixelsFor() expects.
std::vector<std::byte> clearedTexel(Format format, const ClearValue& value) {
    std::vector<std::byte> texel;
    const auto append = [&texel](const auto& part) {
        const auto* bytes = reinterpret_cast<const std::byte*>(&part);
        texel.insert(texel.end(), bytes, bytes + sizeof part);
    };
    const double depth = value.depth;
    const uint32_t stencil = value.stencil & 0xFF;
    switch (format) {
        case Format::D16UNorm:
            // Scaled to the full range and rounded: 1.0 gives 65535, and 0.5 gives 32767.5, which
            // becomes 32768.
            append(uint16_t(std::lround(depth * 0xFFFF)));
            break;
        case Format::D24UNormS8UInt:
            // Depth fills the upper 24 bits and stencil the lower 8, as GL_UNSIGNED_INT_24_8
            // wants: depth 1.0 with stencil 1 gives 0xFFFFFF01.
            append(uint32_t(std::lround(depth * 0xFFFFFF)) << 8 | stencil);
            break;
        case Format::D32Float:
            append(value.depth);
            break;
        case Format::D32FloatS8X24UInt:
            // Eight bytes to a texel: the depth as a float, then a word with the stencil in its
            // low 8 bits.
            append(value.depth);
            append(stencil);
            break;
        default:
            // One float for each channel the format has, so a two-channel texel takes 8 bytes.
            // AllocTextureStorage() names the data type Float32 to match.
            for (int i = 0; i < GetFormatAttribs(format).components; ++i)
                append(value.color.Ptr()[i]);
    }
    return texel;
}

std::vector<std::byte> repeat(const std::vector<std::byte>& texel, size_t count) {
    std::vector<std::byte> texels;
    texels.reserve(texel.size() * count);
    for (size_t i = 0; i < count; ++i) texels.insert(texels.end(), texel.begin(), texel.end());
    return texels;
}

}  // namespace

GLTexture::GLTexture(RenderSystem* renderSystem, const TextureDescriptor& desc)
    : Texture(renderSystem, desc.type, desc.bindFlags),
      desc_(desc),
      renderbuffer_(isRenderbuffer(desc)) {
    // The renderbuffer choice was made on the descriptor as given; from here on desc_ holds the
    // format and the level count really used, which the storage calls and GetDesc() rely on.
    desc_.format = suitableFormat(desc);
    desc_.mipLevels = NumMipLevels(desc);
    // Throws for a format without a GL word. This and the check for 3D depth below come before a
    // name is generated, because the destructor doesn't run when this constructor throws.
    internalFormat_ = GLTypes::MapInternalFormat(desc_.format);
    if (renderbuffer_) {
        KGL_CHECK(glGenRenderbuffers(1, &id_));
        return;
    }
    target_ = textureTarget(desc.type);
    if (target_ == GLTextureTarget::Texture3D && IsDepthStencilFormat(desc_.format))
        throw std::runtime_error("illegal use of depth-stencil format for texture");
    KGL_CHECK(glGenTextures(1, &id_));
}

// Delegates, so that the texture is deleted when the image is refused.
GLTexture::GLTexture(RenderSystem* renderSystem, const TextureDescriptor& desc,
                     const SrcImageDescriptor* image)
    : GLTexture(renderSystem, desc) {
    // An image is not looked at for a renderbuffer, and the sample count counts only here.
    if (renderbuffer_)
        GLRenderbuffer::AllocStorage(id_, internalFormat_,
                                     {desc_.extent.width, desc_.extent.height}, desc_.samples);
    else
        AllocTextureStorage(image);
}

GLTexture::~GLTexture() {
    // Renderbuffers and textures have separate name spaces in OpenGL, so the wrong call would
    // delete an unrelated object that has the same number.
    if (renderbuffer_)
        GLStateManager::DeleteRenderbuffer(id_);
    else
        GLStateManager::DeleteTexture(id_);
}

void GLTexture::AllocTextureStorage(const SrcImageDescriptor* image) {
    GLStateManager::Get()->BindGLTexture(*this);
    const GLenum target = GetGLTarget();
    const auto levels = GLsizei(desc_.mipLevels);
    // For an array texture the layers end up in the depth of this extent, which is what
    // glTexStorage3D() takes.
    const Extent3D extent = CalcTextureExtent(desc_.type, desc_.extent, desc_.arrayLayers);
    const auto width = GLsizei(extent.width), height = GLsizei(extent.height);
    if (IsVolume())
        KGL_CHECK(
            glTexStorage3D(target, levels, internalFormat_, width, height, GLsizei(extent.depth)));
    else
        KGL_CHECK(glTexStorage2D(target, levels, internalFormat_, width, height));
    // OpenGL marks a texture immutable only when glTexStorage succeeded, so reading the mark back
    // catches a refused size or a lack of memory. The exception then has the destructor delete the
    // texture.
    GLint allocated = 0;
    KGL_CHECK(glGetTexParameteriv(target, GL_TEXTURE_IMMUTABLE_FORMAT, &allocated));
    if (!allocated)
        throw std::runtime_error("no storage for a texture of " + std::to_string(width) + " x " +
                                 std::to_string(height) + " pixels");
    SetSampling();

    // Textures of other formats that come without an image keep undefined contents until something
    // is written.
    const bool holdsClearValue = IsFloatFormat(desc_.format) || IsDepthStencilFormat(desc_.format);
    if (image) {
        WriteWhole(*image);
        // The smaller levels are computed from the one that WriteWhole() has just filled, so the
        // order matters.
        if (MustGenerateMipsOnCreate(desc_)) GenerateMips();
    } else if (holdsClearValue && !(desc_.miscFlags & MiscFlags::NoInitialData)) {
        // A cube has six faces to fill, anything else its depth or layers: a 4 x 4 cube needs 6 *
        // 16 = 96 texels.
        const size_t layers = IsCubeTexture(desc_.type) ? 6 : extent.depth;
        const FormatAttributes& format = GetFormatAttribs(desc_.format);
        const bool color = IsFloatFormat(desc_.format);  // halves are written as whole floats
        const std::vector<std::byte> texels = repeat(clearedTexel(desc_.format, desc_.clearValue),
                                                     layers * extent.width * extent.height);
        WriteWhole({format.format, color ? DataType::Float32 : format.dataType, texels.data(),
                    texels.size()});
    }
}

void GLTexture::WriteWhole(const SrcImageDescriptor& image) {
    TextureRegion region{.subresource = {.numArrayLayers = desc_.arrayLayers},
                         .extent = desc_.extent};
    if (!IsCubeTexture(desc_.type)) return TextureSubImage(region, image);
    // Face after face, as far as the image reaches.
    const size_t faceSize = KGL::GetMemoryFootprint(
        image.format, image.dataType, size_t(desc_.extent.width) * desc_.extent.height);
    const auto* data = static_cast<const std::byte*>(image.data);
    // Stops before a face that the data covers only in part. With 4 x 4 faces of RGBA bytes a face
    // takes 64 bytes, so an image of 200 bytes fills three faces (192) and leaves the rest
    // unwritten.
    for (uint32_t face = 0; face < 6 && (face + 1) * faceSize <= image.dataSize; ++face) {
        region.subresource.baseArrayLayer = face;
        TextureSubImage(region, {image.format, image.dataType, data + face * faceSize, faceSize});
    }
}

// Sets parameters on whatever is bound to the target, so the caller binds this texture first.
void GLTexture::SetSampling() {
    const GLenum target = GetGLTarget();
    const FormatAttributes& format = GetFormatAttribs(desc_.format);
    if (desc_.hasSampleDesc) {
        const SamplerDescriptor& sampling = desc_.sampleDesc;
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_MIN_FILTER, GLTypes::Map(sampling.minFilter)));
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_MAG_FILTER, GLTypes::Map(sampling.magFilter)));
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_WRAP_S, GLTypes::Map(sampling.addressModeU)));
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_WRAP_T, GLTypes::Map(sampling.addressModeV)));
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_WRAP_R, GLTypes::Map(sampling.addressModeW)));
    } else {
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_MIN_FILTER,
                                  IsMipMappedTexture(desc_) ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR));
    }
    // Between whole numbers or depths there is nothing to interpolate: OpenGL would read zeros.
    if (GLTypes::IsIntegerTypedFormat(internalFormat_) || IsDepthStencilFormat(desc_.format)) {
        // Comes after the filters above to overrule a linear choice of the descriptor. Without a
        // mipmap filter only the base level is sampled.
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_MIN_FILTER, GL_NEAREST));
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_MAG_FILTER, GL_NEAREST));
    }
    // The red channel holds the only value, and the swizzle puts it where shaders look for it. A
    // stored 0.5 reads as (0, 0, 0, 0.5) for alpha and as (0.5, 0.5, 0.5, 1) for luminance;
    // channels that the storage lacks read as 0, or 1 for alpha, and need no swizzle.
    if (format.format == ImageFormat::Alpha) {
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_SWIZZLE_R, GL_ZERO));
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_SWIZZLE_A, GL_RED));
    } else if (format.format == ImageFormat::Luminance) {
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_SWIZZLE_G, GL_RED));
        KGL_CHECK(glTexParameteri(target, GL_TEXTURE_SWIZZLE_B, GL_RED));
    }
}

void GLTexture::TextureSubImage(const TextureRegion& region, const SrcImageDescriptor& image,
                                uint32_t imageHeight) {
    if (renderbuffer_) return;
    GLStateManager& manager = *GLStateManager::Get();
    manager.BindGLTexture(*this);
    const Pixels pixels = pixelsFor(desc_.format, image);
    const TextureSubresource& part = region.subresource;
    const auto level = GLint(part.baseMipLevel);
    // The layer is used in two ways: for a cube it picks the face through the target, for an array
    // it goes into the offset.
    const GLenum target = GetImageTarget(part.baseArrayLayer);
    const Offset3D offset = CalcTextureOffset(desc_.type, region.offset, part.baseArrayLayer);
    const Extent3D extent = CalcTextureExtent(desc_.type, region.extent, part.numArrayLayers);
    const auto width = GLsizei(extent.width), height = GLsizei(extent.height),
               depth = GLsizei(extent.depth);

    const bool packed = image.rowLength == 0 && imageHeight == 0;
    // Unpack strides belong to the context and not to the texture. They are set back to 0 after
    // the upload, because a packed upload relies on finding them so.
    if (!packed) manager.SetPixelStoreUnpack(int(image.rowLength), int(imageHeight), 1);
    // Compressed blocks have no pixel format or type; OpenGL wants the internal format and the
    // exact byte count for them.
    const bool compressed = IsCompressedFormat(image.format);
    if (IsVolume() && compressed)
        KGL_CHECK(glCompressedTexSubImage3D(target, level, offset.x, offset.y, offset.z, width,
                                            height, depth, internalFormat_, GLsizei(image.dataSize),
                                            pixels.data));
    else if (IsVolume())
        KGL_CHECK(glTexSubImage3D(target, level, offset.x, offset.y, offset.z, width, height, depth,
                                  pixels.format, pixels.type, pixels.data));
    else if (compressed)
        KGL_CHECK(glCompressedTexSubImage2D(target, level, offset.x, offset.y, width, height,
                                            internalFormat_, GLsizei(image.dataSize), pixels.data));
    else
        KGL_CHECK(glTexSubImage2D(target, level, offset.x, offset.y, width, height, pixels.format,
                                  pixels.type, pixels.data));
    if (!packed) manager.SetPixelStoreUnpack(0, 0, 1);
}

void GLTexture::CopyImageFromBuffer(const TextureRegion& region, GLuint buffer, uint64_t offset,
                                    uint32_t rowLength, uint32_t imageHeight) {
    GLStateManager& manager = *GLStateManager::Get();
    const FormatAttributes& format = GetFormatAttribs(desc_.format);
    // Reordering is done by the CPU on memory it can read, while the data here is only an offset
    // into a GL buffer.
    if (format.format == ImageFormat::BGRA)
        ThrowNotSupportedExcept("CopyTextureFromBuffer", "reordering of colour channels");
    // The byte count reaches OpenGL only for compressed formats; otherwise it follows from extent
    // and type.
    const size_t size =
        KGL::GetMemoryFootprint(desc_.type, desc_.format, region.extent, region.subresource);
    manager.BindBuffer(GLBufferTarget::PixelUnpack, buffer);
    // With a buffer bound, OpenGL reads at an offset in it instead of an address.
    const auto* address = reinterpret_cast<const void*>(offset);
    TextureSubImage(region, {format.format, format.dataType, address, size, rowLength},
                    imageHeight);
    // Left bound, the buffer would make OpenGL take the pointer of the next upload from CPU memory
    // for an offset.
    manager.BindBuffer(GLBufferTarget::PixelUnpack, 0);
}

void GLTexture::CopyImageSubData(uint32_t level, const Offset3D& offset, const GLTexture& source,
                                 uint32_t sourceLevel, const Offset3D& sourceOffset,
                                 const Extent3D& extent) {
    if (renderbuffer_) return;
    GLStateManager& manager = *GLStateManager::Get();
    // Locals are destroyed in reverse order, so the temporary framebuffer goes before these two.
    const auto keepTexture = manager.KeepTexture(target_);
    const auto keepFramebuffer = manager.KeepFramebuffer(GLFramebufferTarget::ReadFramebuffer);
    const GLFramebuffer framebuffer;
    framebuffer.Bind(GLFramebufferTarget::ReadFramebuffer);
    manager.BindTexture(target_, id_);
    const auto width = GLsizei(extent.width), height = GLsizei(extent.height);
    // One slice at a time, since a framebuffer attachment shows a single image. With
    // sourceOffset.z 0, offset.z 2 and a depth of 3, slices 0, 1, 2 land in 2, 3, 4; for a cube
    // the slice is the face.
    for (uint32_t i = 0; i < extent.depth; ++i) {
        AttachTexture(source, GL_COLOR_ATTACHMENT0, sourceLevel, uint32_t(sourceOffset.z) + i,
                      GL_READ_FRAMEBUFFER);
        const GLint slice = offset.z + GLint(i);
        const GLenum target = GetImageTarget(uint32_t(slice));
        if (IsVolume())
            KGL_CHECK(glCopyTexSubImage3D(target, GLint(level), offset.x, offset.y, slice,
                                          sourceOffset.x, sourceOffset.y, width, height));
        else
            KGL_CHECK(glCopyTexSubImage2D(target, GLint(level), offset.x, offset.y, sourceOffset.x,
                                          sourceOffset.y, width, height));
    }
}

void GLTexture::GenerateMips() {
    GLStateManager& manager = *GLStateManager::Get();
    const auto keepTexture = manager.KeepTexture(target_);
    manager.BindTexture(target_, id_);
    KGL_CHECK(glGenerateMipmap(GetGLTarget()));
}

void GLTexture::GenerateMips(const TextureSubresource& part) {
    // Each level of a 3D texture also blends neighbouring slices, which a blit of single slices
    // can't do, so the whole chain is rebuilt and `part` is ignored.
    if (target_ == GLTextureTarget::Texture3D) return GenerateMips();
    GLStateManager& manager = *GLStateManager::Get();
    const auto keepRead = manager.KeepFramebuffer(GLFramebufferTarget::ReadFramebuffer);
    const auto keepDraw = manager.KeepFramebuffer(GLFramebufferTarget::DrawFramebuffer);
    // Source and destination level are attached at the same time, hence two framebuffers.
    const GLFramebuffer read, draw;
    read.Bind(GLFramebufferTarget::ReadFramebuffer);
    draw.Bind(GLFramebufferTarget::DrawFramebuffer);
    const bool cube = IsCubeTexture(desc_.type);
    // A cube gets all six faces, whatever layers `part` names.
    const uint32_t firstLayer = cube ? 0 : part.baseArrayLayer;
    const uint32_t endLayer = cube ? 6 : firstLayer + part.numArrayLayers;
    for (uint32_t layer = firstLayer; layer < endLayer; ++layer) {
        // Level i is shrunk from the one before it, so the levels go upwards and the base level is
        // only read. Four levels from a 16 x 16 base take three blits: 16 to 8, 8 to 4, 4 to 2. A
        // count of 1 does nothing.
        for (uint32_t i = 1; i < part.numMipLevels; ++i) {
            const uint32_t level = part.baseMipLevel + i;
            const Extent3D from = GetMipExtent(level - 1), to = GetMipExtent(level);
            AttachTexture(*this, GL_COLOR_ATTACHMENT0, level - 1, layer, GL_READ_FRAMEBUFFER);
            AttachTexture(*this, GL_COLOR_ATTACHMENT0, level, layer, GL_DRAW_FRAMEBUFFER);
            KGL_CHECK(glBlitFramebuffer(0, 0, GLint(from.width), GLint(from.height), 0, 0,
                                        GLint(to.width), GLint(to.height), GL_COLOR_BUFFER_BIT,
                                        GL_LINEAR));
        }
    }
}

void GLTexture::GetTextureSubImage() const {
    // OpenGL ES has no call to read a texture's image back, so every call ends here.
    throw std::runtime_error("not implemented for GLES3: GetTextureSubImage");
}

void GLTexture::BindTexParameters(const GL2XSampler& sampler) {
    const GL2XSamplerState& state = sampler.GetState();
    // Sampler parameters are stored in the texture object, so each texture remembers the state it
    // was last given. The first call passes null, as there is nothing to compare with. The texture
    // has to be bound to its target.
    if (appliedSampler_ == state) return;
    state.Apply(GetGLTarget(), appliedSampler_ ? &*appliedSampler_ : nullptr);
    appliedSampler_ = state;
}

Extent3D GLTexture::GetMipExtent(uint32_t mipLevel) const {
    const Extent3D extent = CalcTextureExtent(desc_.type, desc_.extent, desc_.arrayLayers);
    // A level past the chain gives an empty extent instead of an error.
    return mipLevel < desc_.mipLevels ? KGL::GetMipExtent(desc_.type, extent, mipLevel)
                                      : Extent3D{};
}

GLenum GLTexture::GetGLTarget() const {
    // Renderbuffers are asked first: GL_RENDERBUFFER is no texture target, and their type may have
    // no word in Map().
    return renderbuffer_ ? GL_RENDERBUFFER : GLTypes::Map(desc_.type);
}

GLenum GLTexture::GetImageTarget(uint32_t arrayLayer) const {
    // Uploads, copies and attachments name one face of a cube, while binding, parameters and
    // glGenerateMipmap() take the cube as a whole through GetGLTarget().
    return IsCubeTexture(desc_.type) ? GLTypes::ToTextureCubeMap(arrayLayer) : GetGLTarget();
}

bool GLTexture::IsVolume() const {
    // Decides between the 3D and 2D forms of the GL calls. A cube counts as 2D, since each face is
    // an image with its own target.
    return target_ == GLTextureTarget::Texture3D || target_ == GLTextureTarget::Texture2DArray;
}

}  // namespace KGL
