#include "kestrom/graphics/Yuv420PMediaConverter.h"

#include <libyuv.h>

#include "kestrom/core/Assert.h"
#include "kestrom/core/PixelBufferFrame.h"
#include "kestrom/graphics/Graphic.h"
#include "kestrom/kgl/gles/GLError.h"

namespace duzevuzuve {

namespace {

AVFramePtr wrap(std::shared_ptr<platform::PixelBuffer> buffer) {
    AVFramePtr frame = newAVFrame();
    if (avframe_set_pixel_buffer(frame.get(), std::move(buffer)) < 0) return nullptr;
    return frame;
}

}  // namespace

Yuv420PMediaConverter::Yuv420PMediaConverter(Graphic& graphic, KGL::Extent2D outSize)
    : graphic_(graphic), outSize_(outSize) {
    KESTROM_ASSERT(outSize_.width <= 4096 && outSize_.height <= 4096);
    KESTROM_ASSERT(outSize_.width % 8 == 0);
    KESTROM_ASSERT(outSize_.height % 4 == 0);
}

// The rows come from the GPU bottom first: all conversions below turn them by a negative height.
AVFramePtr Yuv420PMediaConverter::getYuvFrame(KGLRenderTarget* source) {
    AVFramePtr frame = newFrame(AV_PIX_FMT_YUV420P);
    if (!frame) return nullptr;
    libyuv::ABGRToI420(readPixels(source), outSize_.width * 4, frame->data[0], frame->linesize[0],
                       frame->data[1], frame->linesize[1], frame->data[2], frame->linesize[2],
                       outSize_.width, -int(outSize_.height));
    return frame;
}

AVFramePtr Yuv420PMediaConverter::getRGBAFrame(KGLRenderTarget* source) {
    AVFramePtr frame = newFrame(AV_PIX_FMT_RGBA);
    if (!frame) return nullptr;
    libyuv::ARGBCopy(readPixels(source), outSize_.width * 4, frame->data[0], frame->linesize[0],
                     outSize_.width, -int(outSize_.height));
    return frame;
}

AVFramePtr Yuv420PMediaConverter::getPixelBufferYuvFrame(KGLRenderTarget* source) {
    auto buffer = newPixelBuffer(false);
    if (!buffer) return nullptr;
    libyuv::ABGRToNV12(readPixels(source), outSize_.width * 4, buffer->data(0),
                       buffer->bytesPerRow(0), buffer->data(1), buffer->bytesPerRow(1),
                       outSize_.width, -int(outSize_.height));
    return wrap(std::move(buffer));
}

AVFramePtr Yuv420PMediaConverter::getPixelBufferRGBAFrame(KGLRenderTarget* source) {
    auto buffer = getRGBAPixelBuffer(source);
    return buffer ? wrap(std::move(buffer)) : nullptr;
}

std::shared_ptr<platform::PixelBuffer> Yuv420PMediaConverter::getRGBAPixelBuffer(
    KGLRenderTarget* source) {
    auto buffer = newPixelBuffer(true);
    if (!buffer) return nullptr;
    libyuv::ABGRToARGB(readPixels(source), outSize_.width * 4, buffer->data(0),
                       buffer->bytesPerRow(0), outSize_.width, -int(outSize_.height));
    return buffer;
}

const uint8_t* Yuv420PMediaConverter::readPixels(KGLRenderTarget* source) {
    if (source->size != outSize_) {
        if (!scaled_) scaled_ = graphic_.getKGLGraphic()->createRenderTarget(outSize_);
        graphic_.drawUnchanged(source->colorTexture.get(), scaled_.get());
        source = scaled_.get();
    }
    pixels_.resize(size_t(outSize_.width) * outSize_.height * 4);
    graphic_.getKGLGraphic()->drawInto(source, [&](KGL::CommandBuffer&) {
        KGL_CHECK(glReadPixels(0, 0, outSize_.width, outSize_.height, GL_RGBA, GL_UNSIGNED_BYTE,
                               pixels_.data()));
    });
    return pixels_.data();
}

AVFramePtr Yuv420PMediaConverter::newFrame(AVPixelFormat format) {
    constexpr int kAlignment = 64;
    const int width = outSize_.width, height = outSize_.height;
    auto& pool = framePools_[format];
    if (!pool) {
        const int bytes = av_image_get_buffer_size(format, width, height, kAlignment);
        pool.reset(av_buffer_pool_init(bytes, nullptr));
    }

    AVFramePtr frame = newAVFrame();
    frame->buf[0] = av_buffer_pool_get(pool.get());
    if (!frame->buf[0]) return nullptr;
    frame->format = format;
    frame->width = width;
    frame->height = height;
    av_image_fill_arrays(frame->data, frame->linesize, frame->buf[0]->data, format, width, height,
                         kAlignment);
    return frame;
}

std::shared_ptr<platform::PixelBuffer> Yuv420PMediaConverter::newPixelBuffer(bool rgba) {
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
