/*
 * Gives FFmpeg packets, like frames, an owning smart pointer; the makers return null when FFmpeg
 * can't allocate, so callers must check.
 */
#pragma once

#include <memory>

#include "kestrom/core/FFmpegObjects.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/frame.h>
}

struct AVPacketDeleter {
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
};

using AVPacketPtr = std::unique_ptr<AVPacket, AVPacketDeleter>;

inline AVFramePtr newAVFrame() {
    return AVFramePtr(av_frame_alloc());
}
inline AVPacketPtr newAVPacket() {
    return AVPacketPtr(av_packet_alloc());
}
