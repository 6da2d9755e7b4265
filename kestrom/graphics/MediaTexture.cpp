/*
 * Uploads the planes of a decoded picture as textures and converts them to RGBA when drawing.
 * update looks up the pixel format in a table, creates or reuses one texture for each plane, fills
 * them through upload and keeps the colour properties. renderToTarget then uses that kept state to
 * choose and set up a painter, so it must follow a successful update.
 */
#include "kestrom/graphics/MediaTexture.h"

#include <libyuv.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "kestrom/graphics/StandardPainter.h"
#include "kestrom/graphics/YuvMediaPainter.h"
#include "kestrom/media/filter/VTBFrame.h"

namespace duzevuzuve {

using KGL::Format;

// How a pixel format spreads over textures.
struct MediaTexLayout {
    enum Kind { rgb, yuv420p, nv12 };

    AVPixelFormat pixelFormat;
    Kind kind;
    // The first Undefined ends the list. A fourth plane holds alpha.
    std::array<Format, 4> planes;
    bool swapped = false;  // red and blue, or U and V
    int bits = 8;
    int shiftBits = 0;  // unused bits at the low end of a sample
};

namespace {

// Samples of ten bits become half floats, which hold them exactly and which every driver can
// filter: normalised 16-bit textures are an extension.
constexpr auto R8 = Format::R8UNorm, RG8 = Format::RG8UNorm, R16 = Format::R16Float,
               RG16 = Format::RG16Float, RGB8 = Format::RGB8UNorm, RGBA8 = Format::RGBA8UNorm;

// layout_ points into this table, so comparing addresses is enough to notice a change of format.
constexpr MediaTexLayout kLayouts[] = {
    {AV_PIX_FMT_YUV420P, MediaTexLayout::yuv420p, {R8, R8, R8}},
    {AV_PIX_FMT_YUVJ420P, MediaTexLayout::yuv420p, {R8, R8, R8}},
    {AV_PIX_FMT_YUVA420P, MediaTexLayout::yuv420p, {R8, R8, R8, R8}},
    {AV_PIX_FMT_YUV420P10LE, MediaTexLayout::yuv420p, {R16, R16, R16}, false, 10},
    {AV_PIX_FMT_NV12, MediaTexLayout::nv12, {R8, RG8}},
    {AV_PIX_FMT_NV21, MediaTexLayout::nv12, {R8, RG8}, true},
    {AV_PIX_FMT_P010LE, MediaTexLayout::nv12, {R16, RG16}, false, 10, 6},
    {AV_PIX_FMT_RGB24, MediaTexLayout::rgb, {RGB8}},
    {AV_PIX_FMT_BGR24, MediaTexLayout::rgb, {RGB8}, true},
    {AV_PIX_FMT_RGBA, MediaTexLayout::rgb, {RGBA8}},
    {AV_PIX_FMT_BGRA, MediaTexLayout::rgb, {RGBA8}, true},
};

// Planes 1 and 2 are halved, rounding up so that an odd last column or row keeps its colour: a
// width of 5 gives (5 + 1) >> 1 = 3. Alpha, plane 3, has full size.
KGL::Extent2D planeSize(const Oriel::UxImage& image, size_t plane) {
    const bool chroma = plane == 1 || plane == 2;
    return {uint32_t(image.width + chroma) >> chroma, uint32_t(image.height + chroma) >> chroma};
}

}  // namespace

bool MediaTexture::update(const Oriel::UxAVFrameImage& image, bool smooth) {
    const auto buffer = image.getPixelBuffer();
    const int pixelFormat =
        buffer ? getPixfmtFromVTBFrame(image.getAVFrame().get()) : image.pixelFormat;
    const auto* layout = std::ranges::find(kLayouts, pixelFormat, &MediaTexLayout::pixelFormat);
    if (layout == std::end(kLayouts)) return false;
    // The test for reuse below compares size and filter but not format, so textures of another
    // layout have to go first.
    if (layout_ != layout) planes_.clear();
    layout_ = layout;

    KGLGraphic* graphic = KGLGraphic::getThreadLocalGraphic();
    for (size_t i = 0; i < layout->planes.size() && layout->planes[i] != Format::Undefined; ++i) {
        const KGL::Extent2D size = planeSize(image, i);
        // A chroma plane smaller than the picture is stretched even when the picture is drawn at
        // its own size, so it is filtered regardless of smooth.
        const bool filtered = smooth || size != planeSize(image, 0);
        const auto filter = filtered ? KGL::SamplerFilter::Linear : KGL::SamplerFilter::Nearest;
        if (i >= planes_.size()) planes_.emplace_back();
        std::shared_ptr<KGLTexture>& plane = planes_[i];
        if (!plane || plane->size != size || plane->filter != filter) {
            plane = graphic->createTexture(size, layout->planes[i], filter);
        }
        if (!plane) {  // larger than the driver takes
            // With no planes left, renderToTarget draws nothing rather than a picture with some
            // planes missing.
            planes_.clear();
            return false;
        }
        if (buffer) {
            upload(*plane, buffer->data(int(i)), int(buffer->bytesPerRow(int(i))));
        } else {
            upload(*plane, image.getPlaneData(int(i)), image.getPlaneStrideByte(int(i)));
        }
    }

    matrices_.update(AVColorPrimaries(image.colorPrimaries), AVColorSpace(image.colorSpace));
    // The YUVJ format itself means full range, whatever the range field says.
    fullRange_ = image.colorRange == AVCOL_RANGE_JPEG || pixelFormat == AV_PIX_FMT_YUVJ420P;
    transfer_ = image.isHighDynamicRange() ? AVColorTransferCharacteristic(image.colorTransfer)
                                           : AVCOL_TRC_BT709;
    premultiplied_ = image.isPremultiplied();
    peak_ = float(image.signalPeak);
    return true;
}

// Hands the rows over as they lie if the stride is positive and a whole number of pixels, else
// packs them tightly first. Three-byte pixels with a stride of 100 need packing, as 100 isn't
// divisible by 3. Samples of more than 8 bits take the second way too, for their conversion.
void MediaTexture::upload(KGLTexture& texture, const uint8_t* data, int strideBytes) {
    const int pixelBytes = KGL::GetFormatAttribs(texture.format).bitSize / 8;
    const int rowBytes = int(texture.size.width) * pixelBytes;
    const int height = int(texture.size.height);
    const bool halfFloats = layout_->bits > 8;
    if (!halfFloats && strideBytes > 0 && strideBytes % pixelBytes == 0) {
        // The last row is counted without its padding, which the buffer may not contain: 100 bytes
        // wide, 10 rows and a stride of 128 make 128 * 9 + 100 = 1252 bytes.
        texture.updateTexture(data, strideBytes * (height - 1) + rowBytes,
                              strideBytes / pixelBytes);
        return;
    }
    packed_.resize(size_t(rowBytes) * height);
    // Dividing by the shift as well gives both ten-bit layouts the same values: 512 / 1024 is 0.5,
    // and so is 512 stored six bits higher, 32768 / 65536.
    const float scale = 1.f / float(1 << (layout_->bits + layout_->shiftBits));
    for (int y = 0; y < height; ++y) {
        // A negative stride walks backwards from data, so the product has to be signed.
        const uint8_t* from = data + ptrdiff_t(strideBytes) * y;
        uint8_t* to = &packed_[size_t(rowBytes) * y];
        if (halfFloats) {
            // The width counts samples, not pixels: a pixel of interleaved chroma has two, of two
            // bytes each.
            libyuv::HalfFloatPlane(reinterpret_cast<const uint16_t*>(from), rowBytes,
                                   reinterpret_cast<uint16_t*>(to), rowBytes, scale, rowBytes / 2,
                                   1);
        } else {
            std::memcpy(to, from, rowBytes);
        }
    }
    texture.updateTexture(packed_.data(), int(packed_.size()));
}

void MediaTexture::renderToTarget(Graphic* graphic, KGLRenderTarget* target,
                                  VideoOrientation orientation, bool mirrorX, bool mirrorY) {
    if (planes_.empty()) return;
    // Decoded pictures begin with their top row, textures with the bottom one.
    KGLDrawData data{
        .vertexBuffer = graphic->getStandardVertexBuffer(
            {.orientation = orientation, .flipTexture = true, .flip = mirrorY, .mirror = mirrorX})};
    // The order of the planes decides which texture slot each one gets.
    for (const auto& plane : planes_) data.textures.push_back(plane.get());

    if (layout_->kind == MediaTexLayout::rgb) {
        StandardPainter* painter = graphic->getStandardPainter();
        // Clears what an earlier user of the graphic's painter may have set.
        painter->resetUniforms();
        painter->bgr = layout_->swapped;
        painter->texPremultied = premultiplied_;
        painter->draw(data, target, nullptr, 0);
        return;
    }

    YuvMediaPainter* painter = nullptr;
    if (layout_->kind == MediaTexLayout::nv12) {
        painter = graphic->getNv12Painter(transfer_);
    } else {
        // Of the YUV formats, the three-plane kind alone can carry alpha, so just this painter is
        // told about it.
        painter = graphic->getYuv420Painter(transfer_, !isOpaque());
    }
    painter->updateColorMatrix({.yuvToRgb = matrices_.getYuvToRgbMatrix(),
                                .bits = layout_->bits,
                                .fullRange = fullRange_,
                                .swapChroma = layout_->swapped});
    painter->setLightAttribute(matrices_.getGamutMatrix(), peak_);
    painter->draw(data, target, nullptr, 0);
}

bool MediaTexture::isOpaque() const {
    // Goes by the format, not the pixels: an RGBA picture counts as transparent even if its alpha
    // is full throughout. False before the first update.
    return layout_ && layout_->planes[0] != RGBA8 && layout_->planes[3] == Format::Undefined;
}

}  // namespace duzevuzuve
