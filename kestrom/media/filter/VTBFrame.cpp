/*
 * Moves pictures between platform pixel buffers and FFmpeg frames in plain memory. On the way out,
 * the buffer's own format decides how the new frame is laid out, and the planes are then copied
 * row by row. On the way in, libyuv writes a luma plane and one plane of paired chroma.
 */
#include "kestrom/media/filter/VTBFrame.h"

#include <libyuv.h>

#include <algorithm>
#include <cstring>

#include "kestrom/core/FFmpegUtils.h"
#include "kestrom/core/PixelBufferFrame.h"

using platform::PixelFormat;

AVPixelFormat getPixfmtFromVTBFrame(const AVFrame* frame) {
    if (frame->format != AV_PIX_FMT_VIDEOTOOLBOX) return AVPixelFormat(frame->format);
    const auto buffer = avframe_get_pixel_buffer(frame);
    if (!buffer) return AV_PIX_FMT_NONE;
    switch (buffer->format()) {
        // An FFmpeg pixel format of this kind doesn't tell the range, so video and full range give
        // the same answer.
        case PixelFormat::nv12Video:
        case PixelFormat::nv12Full:
            return AV_PIX_FMT_NV12;
        case PixelFormat::bgra:
            return AV_PIX_FMT_BGRA;
        case PixelFormat::p010Video:
        case PixelFormat::p010Full:
            return AV_PIX_FMT_P010LE;
    }
    return AV_PIX_FMT_NONE;
}

int copyDataFromVTBFrame(AVFrame* dst, const AVFrame* src) {
    av_frame_unref(dst);
    const auto buffer = avframe_get_pixel_buffer(src);
    if (!buffer) return AVERROR_INVALIDDATA;
    // The frame's size decides how much is allocated and the buffer's how many rows are copied, so
    // they must agree or the loop would write outside dst.
    if (buffer->width() != src->width || buffer->height() != src->height) {
        av_log(nullptr, AV_LOG_ERROR, "Inconsistent frame dimensions.\n");
        return AVERROR_UNKNOWN;
    }
    int result = avframe_get_video_buffer(dst, src->width, src->height, getPixfmtFromVTBFrame(src));
    if (result >= 0) result = av_frame_copy_props(dst, src);
    if (result < 0) return result;
    for (int plane = 0; plane < buffer->planeCount(); plane++) {
        // Either side may pad its rows differently: only the shorter stride is copied, and each
        // side steps by its own.
        const size_t bytes = std::min<size_t>(dst->linesize[plane], buffer->bytesPerRow(plane));
        for (int row = 0; row < buffer->planeHeight(plane); row++)
            std::memcpy(dst->data[plane] + size_t(row) * dst->linesize[plane],
                        buffer->data(plane) + size_t(row) * buffer->bytesPerRow(plane), bytes);
    }
    return 0;
}

bool copyDataToPixelBuffer(platform::PixelBuffer& dst, const AVFrame* src) {
    const int bytesPerRow = int(dst.bytesPerRow(0)), chromaBytesPerRow = int(dst.bytesPerRow(1));
    if (src->format == AV_PIX_FMT_YUV420P)
        return libyuv::I420ToNV12(src->data[0], src->linesize[0], src->data[1], src->linesize[1],
                                  src->data[2], src->linesize[2], dst.data(0), bytesPerRow,
                                  dst.data(1), chromaBytesPerRow, src->width, src->height) == 0;
    if (src->format != AV_PIX_FMT_NV12) return false;
    libyuv::CopyPlane(src->data[0], src->linesize[0], dst.data(0), bytesPerRow, src->width,
                      src->height);
    // Each pair of pixels shares a U and a V byte, rounded up: 5 x 5 pixels need 3 rows of 6
    // bytes.
    libyuv::CopyPlane(src->data[1], src->linesize[1], dst.data(1), chromaBytesPerRow,
                      src->width + src->width % 2, (src->height + 1) / 2);
    return true;
}
