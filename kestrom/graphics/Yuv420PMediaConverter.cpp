/*
 * Turns rendered targets into frames or pixel buffers for an encoder. The YUV calls work in two
 * steps: begin brings the source to the output size and notes how its frame will be had, and a
 * finish method delivers it. That is either the decoded picture itself, planes from planeReader_,
 * or pixels read back and converted by libyuv. Two slots, picked by turn_, let one frame be
 * finished while the next is begun. The RGBA calls read the whole picture at once. pixels_ is
 * shared by all readbacks, so its content lasts only until the next one.
 */
#include "kestrom/graphics/Yuv420PMediaConverter.h"

#include <libyuv.h>

#include <algorithm>

#include "kestrom/core/Assert.h"
#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/graphics/CpuPictureConverter.h"
#include "kestrom/graphics/Graphic.h"
#include "kestrom/kgl/gles/GLError.h"
#include "kestrom/media/filter/VTBFrame.h"

namespace duzevuzuve {

namespace {

AVFramePtr wrap(std::shared_ptr<platform::PixelBuffer> buffer) {
    AVFramePtr frame = newAVFrame();
    if (avframe_set_pixel_buffer(frame.get(), std::move(buffer)) < 0) return nullptr;
    return frame;
}

uint8_t toByte(int value) {
    return uint8_t(std::clamp(value, 0, 255));
}

// What phones film, in an export's colours. Each pair of rows shares one of colour, as stored.
[[gnu::optimize("O3")]] void bt709ToBt601(const AVFrame& from, AVFrame& to) {
    // Colour is centred on 128, so grey keeps its values. For u = 138 and v = 148, du is 10 and dv
    // 20: luma rises by 1388 >> 8 = 5, u becomes 34866 >> 8 = 136 and v 37746 >> 8 = 147.
    const int half = from.width / 2;
    std::vector<int8_t> brighter(from.width);
    for (int row = 0; row < from.height / 2; ++row) {
        const auto rowOf = [row](const AVFrame& frame, int plane) {
            return frame.data[plane] + ptrdiff_t(frame.linesize[plane]) * row;
        };
        const uint8_t *u = rowOf(from, 1), *v = rowOf(from, 2);
        uint8_t *toU = rowOf(to, 1), *toV = rowOf(to, 2);
        for (int x = 0; x < half; ++x) {  // in 256ths
            const int du = u[x] - 128, dv = v[x] - 128;
            // The sum stays within -38 and 38, so it fits int8_t. One value serves two columns,
            // and the whole array both rows of the pair.
            brighter[2 * x] = brighter[2 * x + 1] = int8_t((26 * du + 50 * dv + 128) >> 8);
            // 128 * 257 is the centre, 128 * 256, plus 128 for rounding.
            toU[x] = toByte((253 * du - 28 * dv + 128 * 257) >> 8);
            toV[x] = toByte((252 * dv - 19 * du + 128 * 257) >> 8);
        }
        for (int y = 2 * row; y < 2 * row + 2; ++y) {
            const uint8_t* luma = from.data[0] + ptrdiff_t(from.linesize[0]) * y;
            uint8_t* toLuma = to.data[0] + ptrdiff_t(to.linesize[0]) * y;
            for (int x = 0; x < 2 * half; ++x) toLuma[x] = toByte(luma[x] + brighter[x]);
        }
    }
}

// The picture as a frame for the encoder; null where it isn't nearly one already. Without what the
// decoder noted beside the pixels, which the encoder would take for orders.
AVFramePtr asEncoderFrame(const Oriel::UxAVFrameImage* picture, KGL::Extent2D size,
                          FramePool& pool) {
    // Null is no error here: begin then has the frame read back from the GPU.
    if (!picture || picture->pixelFormat != AV_PIX_FMT_YUV420P ||
        uint32_t(picture->width) != size.width || uint32_t(picture->height) != size.height ||
        picture->colorRange == AVCOL_RANGE_JPEG || !CpuPictureConverter::canConvert(*picture))
        return nullptr;
    const AVFrame& decoded = *picture->getAVFrame();
    if (picture->colorSpace == AVCOL_SPC_BT709) {
        AVFramePtr frame = pool.newFrame(AV_PIX_FMT_YUV420P, size);
        if (frame) bt709ToBt601(decoded, *frame);
        return frame;
    }
    if (!CpuPictureConverter::isBt601Video(*picture)) return nullptr;
    AVFramePtr frame = newAVFrame();
    frame->format = decoded.format;
    frame->width = decoded.width;
    frame->height = decoded.height;
    for (int i = 0; i < 3; ++i) {
        frame->data[i] = decoded.data[i];
        frame->linesize[i] = decoded.linesize[i];
        // The pixels aren't copied. The new frame holds references to the decoder's buffers, which
        // keep them alive, so nobody may write to it. An empty buf entry is no failure, as planes
        // may share one buffer.
        if (decoded.buf[i] && !(frame->buf[i] = av_buffer_ref(decoded.buf[i]))) return nullptr;
    }
    return frame;
}

}  // namespace

Yuv420PMediaConverter::Yuv420PMediaConverter(Graphic& graphic, KGL::Extent2D outSize, bool onGpu)
    : graphic_(graphic), outSize_(outSize) {
    KESTROM_ASSERT(outSize_.width <= 4096 && outSize_.height <= 4096);
    KESTROM_ASSERT(outSize_.width % 8 == 0);
    // With both sides even, halved colour planes leave no odd row or column over.
    KESTROM_ASSERT(outSize_.height % 4 == 0);
    if (onGpu) planeReader_ = std::make_unique<YuvPlaneReader>(graphic, outSize);
}

AVFramePtr Yuv420PMediaConverter::getYuvFrame(KGLRenderTarget* source) {
    return beginYuvFrame(source)();
}

std::function<AVFramePtr()> Yuv420PMediaConverter::beginYuvFrame(KGLRenderTarget* source) {
    // begin runs now, as the capture is made, and only the finish waits for the call. The function
    // holds a bare this, so the converter must outlive it.
    return [this, begun = begin(source)] { return finishYuvFrame(begun); };
}

AVFramePtr Yuv420PMediaConverter::getPixelBufferYuvFrame(KGLRenderTarget* source) {
    return beginPixelBufferYuvFrame(source)();
}

std::function<AVFramePtr()> Yuv420PMediaConverter::beginPixelBufferYuvFrame(
    KGLRenderTarget* source) {
    return [this, begun = begin(source)] { return finishPixelBufferYuvFrame(begun); };
}

int Yuv420PMediaConverter::begin(KGLRenderTarget* source) {
    // Must come before inOutSize, which picks its scaled target by turn_. The second next begin
    // comes back to this slot and overwrites it.
    turn_ = 1 - turn_;
    source = inOutSize(source);
    Begun& begun = begun_[turn_];
    // Holding the texture keeps it alive until the finish reads it.
    begun.texture = source->colorTexture;
    begun.decoded = asEncoderFrame(begun.texture->getPicture().get(), outSize_, frames_);
    if (!begun.decoded) {
        if (planeReader_) begun.planes = planeReader_->begin(begun.texture.get());
        begun.drawn.createFenceSync();
    }
    return turn_;
}

AVFramePtr Yuv420PMediaConverter::finishYuvFrame(int turn) {
    Begun& begun = begun_[turn];
    // Moving it out empties the slot, which is why each begin can be finished this way only once.
    if (begun.decoded) return std::move(begun.decoded);
    if (planeReader_) return planeReader_->finish(begun.planes, frames_);
    AVFramePtr frame = frames_.newFrame(AV_PIX_FMT_YUV420P, outSize_);
    if (!frame) return nullptr;
    const int width = int(outSize_.width);
    readInParts(begun, [&](int y, int rows) {
        uint8_t* planes[3];
        for (int i = 0; i < 3; ++i)
            planes[i] = frame->data[i] + ptrdiff_t(frame->linesize[i]) * (i ? y / 2 : y);
        // libyuv names formats by the little-endian word: its ABGR is R, G, B, A in memory, as
        // pixels_ holds them.
        libyuv::ABGRToI420(pixels_.data(), width * 4, planes[0], frame->linesize[0], planes[1],
                           frame->linesize[1], planes[2], frame->linesize[2], width, -rows);
    });
    return frame;
}

AVFramePtr Yuv420PMediaConverter::finishPixelBufferYuvFrame(int turn) {
    auto buffer = newPixelBuffer(false);
    if (!buffer) return nullptr;
    // Where planes are to be had, they are copied into the buffer. Otherwise the pixels go
    // straight to NV12, without a planar frame between.
    if (planeReader_ || begun_[turn].decoded) {
        const AVFramePtr planar = finishYuvFrame(turn);
        if (!planar || !copyDataToPixelBuffer(*buffer, planar.get())) return nullptr;
    } else {
        const int width = int(outSize_.width);
        const size_t luma = buffer->bytesPerRow(0), chroma = buffer->bytesPerRow(1);
        readInParts(begun_[turn], [&](int y, int rows) {
            libyuv::ABGRToNV12(pixels_.data(), width * 4, buffer->data(0) + luma * y, luma,
                               buffer->data(1) + chroma * (y / 2), chroma, width, -rows);
        });
    }
    return wrap(std::move(buffer));
}

// Into pixels_, from the top, so that each part is converted in the cache. The rows come from the
// GPU bottom first: all conversions here turn them by a negative height.
void Yuv420PMediaConverter::readInParts(Begun& begun,
                                        const std::function<void(int y, int rows)>& convert) {
    // Where an effect has just read what was in the target before, Mesa's software driver knows of
    // that only, and wouldn't wait for what was drawn since.
    constexpr int64_t kLongestUs = 10'000'000;
    begun.drawn.isSyncComplete(kLongestUs);
    const int height = int(outSize_.height);
    pixels_.resize(size_t(outSize_.width) * kRowsInCache * 4);
    for (int y = 0; y < height; y += kRowsInCache) {
        const int rows = std::min(kRowsInCache, height - y);
        // Counts from the bottom: with height 100 and parts of 64 rows, y = 0 reads from row 36
        // and y = 64 reads the remaining 36 from row 0.
        graphic_.getKGLGraphic()->readPixels(*begun.texture, height - y - rows, rows,
                                             pixels_.data());
        convert(y, rows);
    }
}

AVFramePtr Yuv420PMediaConverter::getRGBAFrame(KGLRenderTarget* source) {
    AVFramePtr frame = frames_.newFrame(AV_PIX_FMT_RGBA, outSize_);
    if (!frame) return nullptr;
    // Both sides are RGBA, so a plain copy of four-byte pixels will do whatever the name says. The
    // negative height turns the picture upright.
    libyuv::ARGBCopy(readPixels(source), outSize_.width * 4, frame->data[0], frame->linesize[0],
                     outSize_.width, -int(outSize_.height));
    return frame;
}

AVFramePtr Yuv420PMediaConverter::getPixelBufferRGBAFrame(KGLRenderTarget* source) {
    auto buffer = getRGBAPixelBuffer(source);
    return buffer ? wrap(std::move(buffer)) : nullptr;
}

std::shared_ptr<platform::PixelBuffer> Yuv420PMediaConverter::getRGBAPixelBuffer(
    KGLRenderTarget* source) {
    auto buffer = newPixelBuffer(true);
    if (!buffer) return nullptr;
    // Swaps red and blue, since the buffer is BGRA while pixels_ is RGBA.
    libyuv::ABGRToARGB(readPixels(source), outSize_.width * 4, buffer->data(0),
                       buffer->bytesPerRow(0), outSize_.width, -int(outSize_.height));
    return buffer;
}

KGLRenderTarget* Yuv420PMediaConverter::inOutSize(KGLRenderTarget* source) {
    if (source->size == outSize_) return source;
    // One target for each turn, so that scaling the next frame doesn't draw over one that is still
    // to be read.
    std::shared_ptr<KGLRenderTarget>& scaled = scaled_[turn_];
    if (!scaled) scaled = graphic_.getKGLGraphic()->createRenderTarget(outSize_);
    graphic_.drawUnchanged(source->colorTexture.get(), scaled.get());
    return scaled.get();
}

const uint8_t* Yuv420PMediaConverter::readPixels(KGLRenderTarget* source) {
    pixels_.resize(size_t(outSize_.width) * outSize_.height * 4);
    graphic_.getKGLGraphic()->readPixels(*inOutSize(source)->colorTexture, 0, int(outSize_.height),
                                         pixels_.data());
    return pixels_.data();
}

std::shared_ptr<platform::PixelBuffer> Yuv420PMediaConverter::newPixelBuffer(bool rgba) {
    // Each kind of pool is made at its first use and kept, which works because outSize_ never
    // changes.
    auto& pool = pixelBufferPools_[rgba];
    if (!pool) pool = createPixelBufferPool(outSize_, rgba);
    return pool->createPixelBuffer();
}

std::unique_ptr<platform::PixelBufferPool> createPixelBufferPool(KGL::Extent2D size, bool rgba) {
    return std::make_unique<platform::PixelBufferPool>(
        rgba ? platform::PixelFormat::bgra : platform::PixelFormat::nv12Video, size.width,
        size.height, 4);
}

}  // namespace duzevuzuve
