#include "kestrom/core/FFmpegUtils.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/StringUtils.h"

void avpacket_delete(AVPacket* packet) {
    av_packet_free(&packet);
}
void avioDelete(AVIOContext* io) {
    avio_close(io);
}

int avframe_move_ref_wrapper(AVFrame* dst, AVFrame* src) {
    if (src->buf[0]) {
        av_frame_unref(dst);
        av_frame_move_ref(dst, src);
        return 0;
    }
    const int result = av_frame_ref_safe(dst, src);
    av_frame_unref(src);
    return result;
}

AVFrame* avframe_new_move(AVFrame* src) {
    AVFramePtr frame = newAVFrame();
    return frame && avframe_move_ref_wrapper(frame.get(), src) >= 0 ? frame.release() : nullptr;
}

int av_frame_ref_safe(AVFrame* dst, const AVFrame* src) {
    av_frame_unref(dst);
    return av_frame_ref(dst, src);
}

void avframe_cut_samples(AVFrame* frame, int head, int tail) {
    const auto format = static_cast<AVSampleFormat>(frame->format);
    const bool planar = av_sample_fmt_is_planar(format);
    const int planes = planar ? frame->channels : 1;
    const int step = av_get_bytes_per_sample(format) * (planar ? 1 : frame->channels);
    for (int i = 0; i < planes; ++i) {
        frame->extended_data[i] += head * step;
        if (i < AV_NUM_DATA_POINTERS) frame->data[i] = frame->extended_data[i];
    }
    frame->nb_samples -= head + tail;
}

// The field is deprecated because FFmpeg itself has no more use for it.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
int64_t avframe_get_raw_pts(const AVFrame* frame) {
    return frame->pkt_pts;
}
void avframe_set_raw_pts(AVFrame* frame, int64_t pts) {
    frame->pkt_pts = pts;
}
#pragma GCC diagnostic pop

int avframe_get_audio_buffer(AVFrame* frame, int sampleRate, int channels, uint64_t layout,
                             int format, int nbSamples) {
    av_frame_unref(frame);
    frame->sample_rate = sampleRate;
    frame->channels = channels;
    frame->channel_layout = layout;
    frame->format = format;
    frame->nb_samples = nbSamples;
    return av_frame_get_buffer(frame, 0);
}

int avframe_get_video_buffer(AVFrame* frame, int width, int height, int format) {
    av_frame_unref(frame);
    frame->width = width;
    frame->height = height;
    frame->format = format;
    return av_frame_get_buffer(frame, 0);
}

void avpacket_init(AVPacket* packet) {
    av_init_packet(packet);
    packet->data = nullptr;
    packet->size = 0;
}

int avpacket_move_ref_wrapper(AVPacket* dst, AVPacket* src) {
    av_packet_unref(dst);
    av_packet_move_ref(dst, src);
    return av_packet_make_refcounted(dst);
}

int64_t avpacket_get_min_ts(const AVPacket* packet) {
    if (packet->pts == AV_NOPTS_VALUE && packet->dts == AV_NOPTS_VALUE) return INT64_MAX;
    if (packet->pts == AV_NOPTS_VALUE) return packet->dts;
    if (packet->dts == AV_NOPTS_VALUE) return packet->pts;
    return std::min(packet->pts, packet->dts);
}

int64_t stream_time_us(int64_t time, const AVStream* stream) {
    return std::clamp(av_rescale_q(time, stream->time_base, AV_TIME_BASE_Q),
                      -duzevuzuve::kFarthestUs, duzevuzuve::kFarthestUs);
}

std::shared_ptr<AVIOContext> make_shared_avio(const char* path, int flags) {
    if (!path) return nullptr;
    AVIOContext* io = nullptr;
    const int result = avio_open(&io, (std::string("file:") + path).c_str(), flags);
    if (result >= 0) return {io, avioDelete};
    av_log(nullptr, AV_LOG_ERROR, "%s open error: %s\n", path, avErrorString(result).c_str());
    return nullptr;
}

bool is_supported_pix_fmts(const AVPixelFormat* list, AVPixelFormat format) {
    for (; list && *list != AV_PIX_FMT_NONE; list++)
        if (*list == format) return true;
    return false;
}

const char* getMediaTypeString(AVMediaType type) {
    return stringPtr(av_get_media_type_string(type));
}

std::string avErrorString(int error) {
    char text[AV_ERROR_MAX_STRING_SIZE] = {};
    av_strerror(error, text, sizeof(text));
    return text;
}

namespace {

template <typename T>
void addClamped(T* dst, const T* src, int count) {
    for (int i = 0; i < count; i++) dst[i] = std::clamp(dst[i] + src[i], T(-1), T(1));
}

}  // namespace

int av_samples_add(uint8_t** dst, uint8_t* const* src, int dstOffset, int srcOffset, int nbSamples,
                   int channels, AVSampleFormat format) {
    const bool planar = av_sample_fmt_is_planar(format);
    const int planes = planar ? channels : 1;
    const int width = planar ? 1 : channels;  // samples a sample frame takes in one plane
    const AVSampleFormat packed = av_get_packed_sample_fmt(format);
    for (int plane = 0; plane < planes; plane++) {
        if (packed == AV_SAMPLE_FMT_FLT)
            addClamped(reinterpret_cast<float*>(dst[plane]) + dstOffset * width,
                       reinterpret_cast<const float*>(src[plane]) + srcOffset * width,
                       nbSamples * width);
        else if (packed == AV_SAMPLE_FMT_DBL)
            addClamped(reinterpret_cast<double*>(dst[plane]) + dstOffset * width,
                       reinterpret_cast<const double*>(src[plane]) + srcOffset * width,
                       nbSamples * width);
    }
    return 0;
}

VideoOrientation rotateToOrientation(double degrees) {
    for (const auto turn : {kOrientation90, kOrientation180, kOrientation270})
        if (std::abs(degrees - 90.0 * int(turn)) <= 1) return turn;
    return kOrientation0;
}

double av_q2d_wrapper(AVRational q) {
    return double(std::max(q.num, 1)) / double(std::max(q.den, 1));
}
