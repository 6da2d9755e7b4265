#include "kestrom/core/FFmpegObjects.h"

#include <cstdio>

#include "kestrom/core/FFmpegUtils.h"

extern "C" {
#include <libswscale/swscale.h>
}

static_assert(kPixelFormatYUV420P == AV_PIX_FMT_YUV420P && kPixelFormatNV12 == AV_PIX_FMT_NV12 &&
              kPixelFormatBGRA == AV_PIX_FMT_BGRA && kSampleFormatS16 == AV_SAMPLE_FMT_S16 &&
              kSampleFormatFloatPlanar == AV_SAMPLE_FMT_FLTP);

AVFrameView avframe_view(const AVFrame& frame) {
    return {.format = frame.format,
            .pts = frame.pts,
            .data = frame.extended_data,
            .linesize = frame.linesize,
            .width = frame.width,
            .height = frame.height,
            .sampleRate = frame.sample_rate,
            .channels = frame.channels,
            .samples = frame.nb_samples};
}

void avframe_delete(AVFrame* frame) {
    av_frame_free(&frame);
}

std::span<const uint8_t> avpacket_data(const AVPacket& packet) {
    return {packet.data, size_t(packet.size)};
}

std::span<const uint8_t> avcodecpar_extradata(const AVCodecParameters& stream) {
    return {stream.extradata, size_t(stream.extradata_size)};
}

AVFrame* ChangeVideoFormat(AVFrame* frame, int format) {
    AVFramePtr out = newAVFrame();
    if (!out || avframe_get_video_buffer(out.get(), frame->width, frame->height, format) < 0) {
        std::puts("Could not allocate destination image");
        return nullptr;
    }
    const std::unique_ptr<SwsContext, decltype(&sws_freeContext)> scaler(
        sws_getContext(frame->width, frame->height, AVPixelFormat(frame->format), frame->width,
                       frame->height, AVPixelFormat(format), SWS_BILINEAR, nullptr, nullptr,
                       nullptr),
        sws_freeContext);
    if (!scaler || sws_scale(scaler.get(), frame->data, frame->linesize, 0, frame->height,
                             out->data, out->linesize) <= 0)
        return nullptr;
    out->pts = frame->pts;
    return out.release();
}

const char* avdictionary_value(const AVDictionary* dictionary, const char* key) {
    const AVDictionaryEntry* entry = av_dict_get(dictionary, key, nullptr, 0);
    return entry ? entry->value : nullptr;
}

void avstring_delete(char* text) {
    av_free(text);
}
