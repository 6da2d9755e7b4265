#include "kestrom/core/HostFunctions.h"

#include <sys/time.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpegUtils.h"

extern "C" {
#include <libswscale/swscale.h>
}

int64_t get_timestamps() {
    timeval now{};
    gettimeofday(&now, nullptr);
    return int64_t(now.tv_sec) * 1000 + now.tv_usec / 1000;
}

static char* toSemiPlanar(const char* src, int n, int width, int height, bool uFirst) {
    const int64_t luma = int64_t(width) * height;
    if (!src || width <= 0 || height <= 0 || luma > n) return nullptr;
    char* out = static_cast<char*>(std::calloc(3, size_t(n)));
    if (!out) return nullptr;
    std::memcpy(out, src, size_t(luma));
    const int64_t quarter = luma / 4;
    const char* first = src + luma + (uFirst ? 0 : quarter);
    const char* second = src + luma + (uFirst ? quarter : 0);
    for (int64_t i = 0; i < quarter; i++) {
        out[luma + 2 * i] = first[i];
        out[luma + 2 * i + 1] = second[i];
    }
    return out;
}

char* YUV420_to_NV12(const char* src, int n, int width, int height) {
    return toSemiPlanar(src, n, width, height, true);
}

char* YUV420_to_NV21(const char* src, int n, int width, int height) {
    return toSemiPlanar(src, n, width, height, false);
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
