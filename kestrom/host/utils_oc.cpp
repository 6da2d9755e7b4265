#include "kestrom/host/utils_oc.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "kestrom/core/FFmpegUtils.h"

using platform::PixelBuffer;
using platform::PixelFormat;

namespace {

constexpr int kSamplesPerFrame = 1024;

struct CloseDump {
    void operator()(std::FILE* file) const { std::fclose(file); }
};

int videoOutFormat = AV_PIX_FMT_BGRA;
int64_t audioFrames = 0;
std::array<std::unique_ptr<std::FILE, CloseDump>, 5> dumps;

std::FILE* dumpAt(int slot) {
    return slot >= 0 && slot < int(dumps.size()) ? dumps[slot].get() : nullptr;
}

// A pixel buffer's memory as FFmpeg's image functions take it.
struct Planes {
    explicit Planes(const PixelBuffer& buffer) {
        for (int i = 0; i < buffer.planeCount(); ++i) {
            data[i] = buffer.data(i);
            strides[i] = int(buffer.bytesPerRow(i));
        }
    }

    uint8_t* data[4] = {};
    int strides[4] = {};
};

AVFramePtr inFormat(const AVFrame* frame, AVPixelFormat format) {
    AVFramePtr same(av_frame_clone(frame));
    if (!same || same->format == format) return same;
    return AVFramePtr(ChangeVideoFormat(same.get(), format));
}

utils_oc::PixelBufferPtr toPixelBuffer(const AVFrame* frame, bool bgra) {
    if (!frame) return nullptr;
    const bool fullRange = frame->color_range == AVCOL_RANGE_JPEG;
    const PixelFormat nv12 = fullRange ? PixelFormat::nv12Full : PixelFormat::nv12Video;
    auto buffer = PixelBuffer::create(bgra ? PixelFormat::bgra : nv12, frame->width, frame->height);
    const AVFramePtr source = inFormat(frame, bgra ? AV_PIX_FMT_BGRA : AV_PIX_FMT_NV12);
    if (!buffer || !source) return nullptr;

    Planes planes(*buffer);
    av_image_copy(planes.data, planes.strides, const_cast<const uint8_t**>(source->data),
                  source->linesize, AVPixelFormat(source->format), frame->width, frame->height);
    buffer->colors = {.primaries = frame->color_primaries,
                      .transfer = frame->color_trc,
                      .matrix = frame->colorspace,
                      .chromaLocation = AVCHROMA_LOC_LEFT};
    return buffer;
}

utils_oc::PixelBufferPtr fromPlanes(const uint8_t* y, const uint8_t* u, const uint8_t* v, int width,
                                    int height, AVColorRange range) {
    if (!y || !u || !v) return nullptr;
    const AVFramePtr frame = newAVFrame();
    frame->format = AV_PIX_FMT_YUV420P;
    frame->width = width;
    frame->height = height;
    frame->color_range = range;
    const uint8_t* planes[] = {y, u, v};
    for (int i = 0; i < 3; ++i) {
        frame->data[i] = const_cast<uint8_t*>(planes[i]);
        frame->linesize[i] = i ? (width + 1) / 2 : width;
    }
    return toPixelBuffer(frame.get(), false);
}

}  // namespace

int utils_oc::SetVideoOutFormat(int format) {
    if (format < 0) return -1;
    videoOutFormat = format;
    return 0;
}

utils_oc::PixelBufferPtr utils_oc::VideoAVFrame2PixelBuffer(const AVFrame* frame) {
    return toPixelBuffer(frame, videoOutFormat == AV_PIX_FMT_BGRA);
}

AVFramePtr utils_oc::VideoSampleBuffer2AVFrame(const PixelBufferPtr& buffer) {
    if (!buffer) return nullptr;
    const bool bgra = buffer->format() == PixelFormat::bgra;
    const bool nv12 =
        buffer->format() == PixelFormat::nv12Video || buffer->format() == PixelFormat::nv12Full;
    if (!bgra && !nv12) return nullptr;

    AVFramePtr frame = newAVFrame();
    const AVPixelFormat format = bgra ? AV_PIX_FMT_BGRA : AV_PIX_FMT_NV12;
    if (avframe_get_video_buffer(frame.get(), buffer->width(), buffer->height(), format) < 0) {
        return nullptr;
    }
    Planes planes(*buffer);
    av_image_copy(frame->data, frame->linesize, const_cast<const uint8_t**>(planes.data),
                  planes.strides, format, frame->width, frame->height);
    if (nv12) frame->color_range = buffer->fullRange() ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG;
    return inFormat(frame.get(), AV_PIX_FMT_NV12);
}

utils_oc::PixelBufferPtr utils_oc::PixelBufferNV122RGBA(const PixelBufferPtr& buffer) {
    return toPixelBuffer(VideoSampleBuffer2AVFrame(buffer).get(), true);
}

utils_oc::PixelBufferPtr utils_oc::VideoSmapleBuffer2NV12Buffer(const PixelBufferPtr& buffer) {
    return toPixelBuffer(VideoSampleBuffer2AVFrame(buffer).get(), false);
}

utils_oc::PixelBufferPtr utils_oc::yuv420Buffer2PixelBuffer(const uint8_t* y, const uint8_t* v,
                                                            const uint8_t* u, int width,
                                                            int height) {
    return fromPlanes(y, u, v, width, height, AVCOL_RANGE_MPEG);
}

utils_oc::PixelBufferPtr utils_oc::yuv420Frame2PixelBuffer(const uint8_t* data, int width,
                                                           int height) {
    if (!data || width <= 0 || height <= 0) return nullptr;
    const uint8_t* u = data + ptrdiff_t(width) * height;
    const uint8_t* v = u + ptrdiff_t((width + 1) / 2) * ((height + 1) / 2);
    return fromPlanes(data, u, v, width, height, AVCOL_RANGE_JPEG);
}

AVFramePtr utils_oc::AudioPcmData2AVFrame(const uint8_t* data, int bytes, int sampleRate,
                                          int channels) {
    const int frameBytes = kSamplesPerFrame * 2 * channels;
    if (!data || channels < 1 || bytes < frameBytes) return nullptr;
    AVFramePtr frame = newAVFrame();
    if (avframe_get_audio_buffer(frame.get(), sampleRate, channels,
                                 av_get_default_channel_layout(channels), AV_SAMPLE_FMT_S16,
                                 kSamplesPerFrame) < 0) {
        return nullptr;
    }
    std::copy_n(data, frameBytes, frame->data[0]);
    frame->pts = frame->pkt_dts = audioFrames++ * kSamplesPerFrame;
    return frame;
}

int utils_oc::GetAudioFrameBytes(const AVFrame* frame) {
    return frame ? av_get_bytes_per_sample(AVSampleFormat(frame->format)) : -1;
}

int utils_oc::CreateFile(int slot, const std::string& name, const std::string& extension) {
    const std::string file = name + extension;
    const char* home = std::getenv("HOME");
    const bool plain = !name.empty() && file != "." && file != ".." &&
                       file.find_first_of(std::string("/\\\0", 3)) == std::string::npos;
    if (slot < 0 || slot >= int(dumps.size()) || !home || !plain) return -1;
    dumps[slot].reset(std::fopen((std::string(home) + "/Documents/" + file).c_str(), "wb"));
    return dumps[slot] ? 0 : -1;
}

int utils_oc::WriteFile(int slot, const void* data, int bytes) {
    std::FILE* file = dumpAt(slot);
    if (!file || !data || bytes <= 0) return -1;
    return std::fwrite(data, 1, bytes, file) == size_t(bytes) ? 0 : -1;
}

int utils_oc::WriteFile(int slot, const AVFrame* frame) {
    if (!frame || !dumpAt(slot)) return -1;
    const AVFramePtr planar = inFormat(frame, AV_PIX_FMT_YUV420P);
    if (!planar) return -1;
    std::vector<uint8_t> packed(
        av_image_get_buffer_size(AV_PIX_FMT_YUV420P, frame->width, frame->height, 1));
    av_image_copy_to_buffer(packed.data(), int(packed.size()), planar->data, planar->linesize,
                            AV_PIX_FMT_YUV420P, frame->width, frame->height, 1);
    return WriteFile(slot, packed.data(), int(packed.size()));
}

void utils_oc::CloseFile(int slot) {
    if (dumpAt(slot)) dumps[slot] = nullptr;
}
