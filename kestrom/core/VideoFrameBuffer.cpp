/*
 * Wraps a picture's bytes or platform buffer in an FFmpeg frame and converts or turns it on the
 * CPU. The encap methods go through describe(), which resets the one frame that is reused for each
 * picture. convert2Yuv() and rotateToZero() write into a newly allocated frame, and replaceBy()
 * then swaps it in and clears the bytes. From then on the frame owns its pixels instead of
 * pointing into the buffer.
 */
#include "kestrom/core/VideoFrameBuffer.h"

#include <libyuv.h>

#include <utility>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PixelBufferFrame.h"

namespace duzevuzuve {
namespace {

// The size is passed apart from the source frame because rotateToZero() needs width and height
// swapped. Null means that the allocation failed.
AVFramePtr newYuvFrame(int width, int height, const AVFrame* from) {
    AVFramePtr yuv = newAVFrame();
    if (!yuv || avframe_get_video_buffer(yuv.get(), width, height, AV_PIX_FMT_YUV420P) < 0) {
        return nullptr;
    }
    yuv->pts = from->pts;
    yuv->color_range = from->color_range;
    yuv->color_primaries = from->color_primaries;
    yuv->color_trc = from->color_trc;
    yuv->colorspace = from->colorspace;
    return yuv;
}

}  // namespace

AVFrame* VideoFrameBuffer::describe(AVPixelFormat format, int width, int height) {
    if (!frame_) frame_ = newAVFrame();
    // Drops what the last picture left behind, such as its plane pointers and strides, so that the
    // fields a caller doesn't set are at their defaults.
    av_frame_unref(frame_.get());
    frame_->format = format;
    frame_->width = width;
    frame_->height = height;
    // Planar YUV is taken as limited range, and everything else as full-range RGB.
    frame_->color_range = format == AV_PIX_FMT_YUV420P ? AVCOL_RANGE_MPEG : AVCOL_RANGE_JPEG;
    frame_->colorspace = format == AV_PIX_FMT_YUV420P ? AVCOL_SPC_UNSPECIFIED : AVCOL_SPC_RGB;
    return frame_.get();
}

void VideoFrameBuffer::encapYuvToAVFrame(int width, int height, int yOffset, int uOffset,
                                         int vOffset, int yStride, int uStride, int vStride) {
    AVFrame* frame = describe(AV_PIX_FMT_YUV420P, width, height);
    // The planes are addresses taken from data() at this moment, so the bytes must be in place
    // first and must not move while the frame is in use.
    frame->data[0] = data() + yOffset;
    frame->data[1] = data() + uOffset;
    frame->data[2] = data() + vOffset;
    frame->linesize[0] = yStride;
    frame->linesize[1] = uStride;
    frame->linesize[2] = vStride;
}

void VideoFrameBuffer::encapRgbaToAVFrame(AVPixelFormat format, int width, int height, int offset,
                                          int stride) {
    AVFrame* frame = describe(format, width, height);
    frame->data[0] = data() + offset;
    frame->linesize[0] = stride;
}

void VideoFrameBuffer::encapPixelBufferToAVFrame(std::shared_ptr<platform::PixelBuffer> buffer,
                                                 int width, int height) {
    AVFrame* frame = describe(AV_PIX_FMT_VIDEOTOOLBOX, width, height);
    avframe_set_pixel_buffer(frame, std::move(buffer));
    // Set again so that the size given by the caller holds, whatever attaching the buffer did to
    // it.
    frame->width = width;
    frame->height = height;
}

bool VideoFrameBuffer::convert2Yuv() {
    // True also means that there was nothing to convert; false is left for a failed allocation,
    // which keeps the old picture.
    if (!frame_ || frame_->format != AV_PIX_FMT_RGBA) return true;
    AVFramePtr yuv = newYuvFrame(frame_->width, frame_->height, frame_.get());
    if (!yuv) return false;
    // Replaces the full-range RGB values that newYuvFrame() copied: ABGRToI420 produces
    // limited-range YUV.
    yuv->color_range = AVCOL_RANGE_MPEG;
    yuv->colorspace = AVCOL_SPC_UNSPECIFIED;
    // libyuv names formats by their order in a little-endian word: its ABGR is RGBA in memory.
    libyuv::ABGRToI420(frame_->data[0], frame_->linesize[0], yuv->data[0], yuv->linesize[0],
                       yuv->data[1], yuv->linesize[1], yuv->data[2], yuv->linesize[2],
                       frame_->width, frame_->height);
    replaceBy(std::move(yuv));
    return true;
}

bool VideoFrameBuffer::rotateToZero() {
    // The rotation below works on three YUV planes, so RGBA has to be converted first.
    if (!convert2Yuv()) return false;
    if (!frame_ || rotation != kOrientation90 || frame_->format != AV_PIX_FMT_YUV420P) return true;
    // Width and height change places: a stored 1920x1080 picture needs a 1080x1920 frame.
    AVFramePtr upright = newYuvFrame(frame_->height, frame_->width, frame_.get());
    if (!upright) return false;
    libyuv::I420Rotate(frame_->data[0], frame_->linesize[0], frame_->data[1], frame_->linesize[1],
                       frame_->data[2], frame_->linesize[2], upright->data[0], upright->linesize[0],
                       upright->data[1], upright->linesize[1], upright->data[2],
                       upright->linesize[2], frame_->width, frame_->height, libyuv::kRotate270);
    replaceBy(std::move(upright));
    // Without this a second call would turn the picture again.
    rotation = kOrientation0;
    return true;
}

void VideoFrameBuffer::replaceBy(AVFramePtr frame) {
    // The old frame may point into the bytes, so callers finish reading from it before they come
    // here. The new frame has its own memory and survives the clear().
    frame_ = std::move(frame);
    clear();
}

}  // namespace duzevuzuve
