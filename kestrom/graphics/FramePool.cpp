/*
 * Makes video frames from pooled FFmpeg buffers, one pool for each size in bytes.
 */
#include "kestrom/graphics/FramePool.h"

#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

AVFramePtr FramePool::newFrame(AVPixelFormat format, KGL::Extent2D size) {
    // The size and the plane layout below must use the same alignment, or the planes wouldn't fit
    // the buffer.
    constexpr int kAlignment = 64;
    const int width = int(size.width), height = int(size.height);
    const int bytes = av_image_get_buffer_size(format, width, height, kAlignment);
    // Formats and sizes that need equally many bytes share a pool.
    auto& buffers = buffers_[bytes];
    if (!buffers) buffers.reset(av_buffer_pool_init(bytes, nullptr));

    AVFramePtr frame = newAVFrame();
    frame->buf[0] = av_buffer_pool_get(buffers.get());
    if (!frame->buf[0]) return nullptr;
    frame->format = format;
    frame->width = width;
    frame->height = height;
    av_image_fill_arrays(frame->data, frame->linesize, frame->buf[0]->data, format, width, height,
                         kAlignment);
    return frame;
}

}  // namespace duzevuzuve
