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

Yuv420PMediaConverter::Yuv420PMediaConverter(Graphic& graphic, KGL::Extent2D outSize, bool onGpu)
    : graphic_(graphic), outSize_(outSize) {
    KESTROM_ASSERT(outSize_.width <= 4096 && outSize_.height <= 4096);
    KESTROM_ASSERT(outSize_.width % 8 == 0);
    KESTROM_ASSERT(outSize_.height % 4 == 0);
    if (onGpu) planeReader_ = std::make_unique<YuvPlaneReader>(graphic, outSize);
}

AVFramePtr Yuv420PMediaConverter::getYuvFrame(KGLRenderTarget* source) {
    return toYuv(beginYuvFrame(source)(), frames_);
}

std::function<AVFramePtr()> Yuv420PMediaConverter::beginYuvFrame(KGLRenderTarget* source) {
    turn_ = 1 - turn_;
    source = inOutSize(source);
    std::function<AVFramePtr()> finish;
    if (planeReader_) {
        const int buffer = planeReader_->begin(source->colorTexture.get());
        finish = [this, buffer] { return planeReader_->finish(buffer, frames_); };
    } else {
        begun_[turn_] = source->colorTexture;
        finish = [this, turn = turn_] { return readRgbaFrame(*begun_[turn]); };
    }
    KGL_CHECK(glFlush());
    return finish;
}

AVFramePtr Yuv420PMediaConverter::toYuv(AVFramePtr frame, FramePool& pool) {
    if (!frame || frame->format != AV_PIX_FMT_RGBA) return frame;
    AVFramePtr yuv =
        pool.newFrame(AV_PIX_FMT_YUV420P, {uint32_t(frame->width), uint32_t(frame->height)});
    if (!yuv) return nullptr;
    yuv->pts = frame->pts;
    libyuv::ABGRToI420(frame->data[0], frame->linesize[0], yuv->data[0], yuv->linesize[0],
                       yuv->data[1], yuv->linesize[1], yuv->data[2], yuv->linesize[2], yuv->width,
                       yuv->height);
    return yuv;
}

// The rows come from the GPU bottom first: this frame steps through them backwards, and the
// conversions below turn them by a negative height.
AVFramePtr Yuv420PMediaConverter::readRgbaFrame(const KGLTexture& picture) {
    AVFramePtr frame = frames_.newFrame(AV_PIX_FMT_RGBA, outSize_);
    if (!frame) return nullptr;
    graphic_.getKGLGraphic()->readPixels(picture, frame->data[0], frame->linesize[0] / 4);
    frame->data[0] += ptrdiff_t(frame->linesize[0]) * (frame->height - 1);
    frame->linesize[0] = -frame->linesize[0];
    return frame;
}

AVFramePtr Yuv420PMediaConverter::getRGBAFrame(KGLRenderTarget* source) {
    AVFramePtr frame = frames_.newFrame(AV_PIX_FMT_RGBA, outSize_);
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

KGLRenderTarget* Yuv420PMediaConverter::inOutSize(KGLRenderTarget* source) {
    if (source->size == outSize_) return source;
    std::shared_ptr<KGLRenderTarget>& scaled = scaled_[turn_];
    if (!scaled) scaled = graphic_.getKGLGraphic()->createRenderTarget(outSize_);
    graphic_.drawUnchanged(source->colorTexture.get(), scaled.get());
    return scaled.get();
}

const uint8_t* Yuv420PMediaConverter::readPixels(KGLRenderTarget* source) {
    pixels_.resize(size_t(outSize_.width) * outSize_.height * 4);
    graphic_.getKGLGraphic()->readPixels(*inOutSize(source)->colorTexture, pixels_.data(), 0);
    return pixels_.data();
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
