/*
 * Decides for each decoded picture whether it passes as it is or goes through a filter that
 * shrinks or converts it. wayOf() sorts the pixel formats, findFilter() weighs that against the
 * target size and builds the filter on first use, and scale() puts the result into the same frame.
 * The filters are kept until the target changes or close() is called.
 */
#include "kestrom/media/filter/VideoScaler.h"

#include <algorithm>

#include "kestrom/core/StringUtils.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {

namespace {

enum class Way { kAsIs, kYuvWhenLarger, kYuvAlways, kRgbaWhenLarger, kRgbaAlways };

// Only the painters of YUV know the colours of HDR films.
bool mustStayYuv(const AVFrame& frame) {
    // HLG and PQ are the transfer curves that count as HDR here.
    const bool hdr =
        frame.color_trc == AVCOL_TRC_ARIB_STD_B67 || frame.color_trc == AVCOL_TRC_SMPTE2084;
    const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(AVPixelFormat(frame.format));
    return hdr && format && !(format->flags & (AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_ALPHA));
}

Way wayOf(const AVFrame& frame) {
    switch (frame.format) {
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
            // SDR 4:4:4 becomes RGBA, for example, while HDR 4:2:2 without alpha stays YUV.
            return mustStayYuv(frame) ? Way::kYuvAlways : Way::kRgbaAlways;
    }
}

}  // namespace

void VideoScaler::checkResolution(int width, int height) {
    if (width == width_ && height == height_) return;
    width_ = width;
    height_ = height;
    // The filters were built for the old size, so the next frame has to make new ones.
    close();
}

void VideoScaler::close() {
    yuvFilter_.reset();
    tenBitFilter_.reset();
    rgbaFilter_.reset();
}

bool VideoScaler::isFarLarger(const AVFrame* frame) const {
    // Both directions must exceed the tolerance: for a target of 640 x 360, 673 x 393 is far
    // larger but 1280 x 392 is not.
    return width_ > 0 && height_ > 0 && frame->width > width_ + kScaleTolerance &&
           frame->height > height_ + kScaleTolerance;
}

AVStreamFilter* VideoScaler::findFilter(const AVFrame& frame) {
    const Way way = wayOf(frame);
    const bool larger = isFarLarger(&frame);
    if (larger && (way == Way::kYuvWhenLarger || way == Way::kYuvAlways)) {
        if (!yuvFilter_) yuvFilter_ = std::make_shared<LibYuvScaleFilter>(width_, height_);
        return yuvFilter_.get();
    }
    // Only frames that aren't far larger get here, so this filter changes the format and leaves
    // the size alone.
    if (way == Way::kYuvAlways) {
        if (!tenBitFilter_)
            tenBitFilter_ =
                std::make_shared<FFmpegStreamFilter>("format=pix_fmts=yuv420p10le", true);
        return tenBitFilter_.get();
    }
    if (way == Way::kRgbaAlways || (larger && way == Way::kRgbaWhenLarger)) {
        // A size of 0 is the frame's own.
        if (!rgbaFilter_)
            rgbaFilter_ = std::make_shared<FFmpegStreamFilter>(
                vformat2string("format=pix_fmts=rgba,scale=%d:%d:flags=bilinear",
                               std::max(width_, 0), std::max(height_, 0)),
                true);
        return rgbaFilter_.get();
    }
    return nullptr;
}

AVFrame* VideoScaler::scale(AVFrame* frame) {
    AVStreamFilter* filter = findFilter(*frame);
    if (!filter) return frame;
    // Has to be asked before the unref below, which wipes the format and range of the input.
    const bool staysFull = filter == tenBitFilter_.get() && isDeepFullRange(*frame);
    filter->push(frame);
    av_frame_unref(frame);
    filter->recv(frame);
    if (staysFull) frame->color_range = AVCOL_RANGE_JPEG;
    return frame;
}

}  // namespace duzevuzuve
