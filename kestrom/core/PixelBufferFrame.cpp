/*
 * Carries a shared platform picture through FFmpeg's frames: the frame's buffer holds a
 * heap-allocated shared_ptr instead of pixels, and reading it back copies that pointer.
 */
#include "kestrom/core/PixelBufferFrame.h"

using platform::PixelBuffer;

int avframe_set_pixel_buffer(AVFrame* frame, std::shared_ptr<PixelBuffer> buffer) {
    av_frame_unref(frame);
    // FFmpeg calls the deleter below with the last reference to this buffer; only then does the
    // frame's share of the picture end.
    auto* owner = new std::shared_ptr<PixelBuffer>(std::move(buffer));
    frame->buf[0] = av_buffer_create(
        reinterpret_cast<uint8_t*>(owner), sizeof(*owner),
        [](void*, uint8_t* data) { delete reinterpret_cast<std::shared_ptr<PixelBuffer>*>(data); },
        nullptr, AV_BUFFER_FLAG_READONLY);
    // Without a buffer the deleter never runs, so the owner is deleted here.
    if (!frame->buf[0]) {
        delete owner;
        return AVERROR(ENOMEM);
    }
    frame->format = AV_PIX_FMT_VIDEOTOOLBOX;
    frame->width = (*owner)->width();
    frame->height = (*owner)->height();
    frame->data[3] = reinterpret_cast<uint8_t*>(owner->get());
    return 0;
}

std::shared_ptr<PixelBuffer> avframe_get_pixel_buffer(const AVFrame* frame) {
    if (frame->format != AV_PIX_FMT_VIDEOTOOLBOX || !frame->buf[0]) return nullptr;
    return *reinterpret_cast<std::shared_ptr<PixelBuffer>*>(frame->buf[0]->data);
}
