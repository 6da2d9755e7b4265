#include "kestrom/media/filter/VideoScaler.h"

#include <algorithm>

#include "kestrom/core/StringUtils.h"

namespace duzevuzuve {

namespace {

enum class Way { kAsIs, kYuvWhenLarger, kRgbaWhenLarger, kRgbaAlways };

Way wayOf(int format) {
    switch (format) {
        case AV_PIX_FMT_YUV420P:
        case AV_PIX_FMT_YUVJ420P:
        case AV_PIX_FMT_NV12:
        case AV_PIX_FMT_NV21:
        case AV_PIX_FMT_YUV420P10LE:
        case AV_PIX_FMT_P010LE:
            return Way::kYuvWhenLarger;
        case AV_PIX_FMT_YUVA420P:
            return Way::kAsIs;
        case AV_PIX_FMT_RGB24:
        case AV_PIX_FMT_BGR24:
        case AV_PIX_FMT_RGBA:
        case AV_PIX_FMT_BGRA:
            return Way::kRgbaWhenLarger;
        default:
            return Way::kRgbaAlways;
    }
}

}  // namespace

void VideoScaler::checkResolution(int width, int height) {
    if (width == width_ && height == height_) return;
    width_ = width;
    height_ = height;
    close();
}

void VideoScaler::close() {
    yuvFilter_.reset();
    rgbaFilter_.reset();
}

bool VideoScaler::isFarLarger(const AVFrame* frame) const {
    return width_ > 0 && height_ > 0 && frame->width > width_ + kScaleTolerance &&
           frame->height > height_ + kScaleTolerance;
}

AVFrame* VideoScaler::scale(AVFrame* frame) {
    const Way way = wayOf(frame->format);
    if (way == Way::kAsIs || (way != Way::kRgbaAlways && !isFarLarger(frame))) return frame;
    AVStreamFilter* filter = nullptr;
    if (way == Way::kYuvWhenLarger) {
        if (!yuvFilter_) yuvFilter_ = std::make_shared<LibYuvScaleFilter>(width_, height_);
        filter = yuvFilter_.get();
    } else {
        // A size of 0 is the frame's own.
        if (!rgbaFilter_)
            rgbaFilter_ = std::make_shared<FFmpegStreamFilter>(
                vformat2string("format=pix_fmts=rgba,scale=%d:%d:flags=bilinear",
                               std::max(width_, 0), std::max(height_, 0)),
                true);
        filter = rgbaFilter_.get();
    }
    filter->push(frame);
    av_frame_unref(frame);
    filter->recv(frame);
    return frame;
}

}  // namespace duzevuzuve
