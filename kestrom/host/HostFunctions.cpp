#include "kestrom/host/HostFunctions.h"

#include <sys/time.h>

#include <cstdlib>
#include <cstring>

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
