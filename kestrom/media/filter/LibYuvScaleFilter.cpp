#include "kestrom/media/filter/LibYuvScaleFilter.h"

#include <libyuv.h>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {

namespace {

bool isPlanar420(int format) {
    return format == AV_PIX_FMT_YUV420P || format == AV_PIX_FMT_YUVJ420P;
}
bool isSemiPlanar420(int format) {
    return format == AV_PIX_FMT_NV12 || format == AV_PIX_FMT_NV21;
}

// FFmpeg names packed formats by their order in memory, libyuv by little-endian words.
auto rgbConversion(int format) -> decltype(&libyuv::RAWToI420) {
    switch (format) {
        case AV_PIX_FMT_RGB24:
            return libyuv::RAWToI420;
        case AV_PIX_FMT_ARGB:
            return libyuv::BGRAToI420;
        case AV_PIX_FMT_RGBA:
            return libyuv::ABGRToI420;
        case AV_PIX_FMT_ABGR:
            return libyuv::RGBAToI420;
        case AV_PIX_FMT_BGRA:
            return libyuv::ARGBToI420;
        default:
            return nullptr;
    }
}

void copyTimes(AVFrame* to, const AVFrame* from) {
    to->pts = from->pts;
    to->pkt_dts = from->pkt_dts;
    avframe_set_raw_pts(to, avframe_get_raw_pts(from));
}

// A frame of the size and format, with fresh memory unless it has its own already.
int ensureVideoBuffer(AVFrame* frame, int width, int height, int format) {
    if (frame->width == width && frame->height == height && frame->format == format &&
        av_frame_is_writable(frame))
        return 0;
    return avframe_get_video_buffer(frame, width, height, format);
}

}  // namespace

LibYuvScaleFilter::LibYuvScaleFilter(int width, int height)
    : AVStreamFilter(true),
      width_(width),
      height_(height),
      formatFilter_("format=pix_fmts=yuv420p", true) {}

int LibYuvScaleFilter::push(AVFrame* frame) {
    if (!frame) ended_ = true;
    if (ended_) return AVERROR_EOF;
    if (hasOutput_) return AVERROR(EAGAIN);
    const AVFrame* yuv = toYuv420(frame);
    if (!yuv) return 0;
    const bool large =
        yuv->width > width_ + kScaleTolerance && yuv->height > height_ + kScaleTolerance;
    const int result = large ? scale(yuv) : av_frame_ref_safe(output_.get(), yuv);
    hasOutput_ = result >= 0;
    return result;
}

const AVFrame* LibYuvScaleFilter::toYuv420(AVFrame* frame) {
    if (isPlanar420(frame->format) || isSemiPlanar420(frame->format)) return frame;
    AVFrame* yuv = converted_.get();
    const auto convert = rgbConversion(frame->format);
    if (!convert) {
        av_frame_unref(yuv);
        formatFilter_.push(frame);
        if (formatFilter_.recv(yuv) < 0) return nullptr;
        if (isDeepFullRange(*frame)) yuv->color_range = AVCOL_RANGE_JPEG;
        return yuv;
    }
    if (ensureVideoBuffer(yuv, frame->width, frame->height, AV_PIX_FMT_YUV420P) < 0) return nullptr;
    convert(frame->data[0], frame->linesize[0], yuv->data[0], yuv->linesize[0], yuv->data[1],
            yuv->linesize[1], yuv->data[2], yuv->linesize[2], frame->width, frame->height);
    yuv->color_range = AVCOL_RANGE_MPEG;
    yuv->color_primaries = AVCOL_PRI_BT709;
    yuv->color_trc = AVCOL_TRC_BT709;
    yuv->colorspace = AVCOL_SPC_BT709;
    copyTimes(yuv, frame);
    return yuv;
}

int LibYuvScaleFilter::scale(const AVFrame* frame) {
    AVFrame* out = output_.get();
    const int result = ensureVideoBuffer(out, width_, height_, frame->format);
    if (result < 0) return result;
    const auto in = [frame](int plane) { return frame->data[plane]; };
    if (isPlanar420(frame->format))
        libyuv::I420Scale(in(0), frame->linesize[0], in(1), frame->linesize[1], in(2),
                          frame->linesize[2], frame->width, frame->height, out->data[0],
                          out->linesize[0], out->data[1], out->linesize[1], out->data[2],
                          out->linesize[2], width_, height_, libyuv::kFilterBilinear);
    else
        libyuv::NV12Scale(in(0), frame->linesize[0], in(1), frame->linesize[1], frame->width,
                          frame->height, out->data[0], out->linesize[0], out->data[1],
                          out->linesize[1], width_, height_, libyuv::kFilterBilinear);
    out->color_range = frame->color_range;
    out->color_primaries = frame->color_primaries;
    out->color_trc = frame->color_trc;
    out->colorspace = frame->colorspace;
    copyTimes(out, frame);
    return 0;
}

int LibYuvScaleFilter::recv(AVFrame* frame) {
    if (!hasOutput_) return ended_ ? AVERROR_EOF : AVERROR(EAGAIN);
    hasOutput_ = false;
    return avframe_move_ref_wrapper(frame, output_.get());
}

int LibYuvScaleFilter::flush() {
    AVStreamFilter::flush();
    for (const AVFramePtr* frame : {&output_, &converted_}) av_frame_unref(frame->get());
    formatFilter_.flush();
    hasOutput_ = ended_ = false;
    return 0;
}

void LibYuvScaleFilter::close() {
    flush();
}

}  // namespace duzevuzuve
