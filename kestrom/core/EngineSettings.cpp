/*
 * Holds process-wide settings in atomics, so that threads can read and set them without a lock,
 * and derives limits from the device's memory. getPreviewFps() and getEncodeThreads() apply their
 * limits at the time of the call, not when a value is set. initPreviewInfo() goes through the
 * ordinary setters to lower the preview's rate and size on small devices.
 */
#include "kestrom/core/EngineSettings.h"

#include <algorithm>
#include <atomic>

#include "kestrom/core/FFmpeg.h"
#include "platform/Memory.h"

namespace duzevuzuve {
namespace {

std::atomic<int> s_previewFps{60};
std::atomic<int> s_maxPreviewFps{60};
std::atomic<bool> s_forceUsePreviewFps{false};
// Width and height travel as one value, so a reader can't get the width of one setting with the
// height of another.
std::atomic<KGL::Extent2D> s_maxPreviewSize{KGL::Extent2D{1920, 1080}};
std::atomic<int> s_encThreads{0};

constexpr int64_t kMegabyte = 1048576;
// Lies below every memory threshold in the functions here, so a device that can't be measured is
// treated as a small one.
constexpr int64_t kMemoryWhenUnknown = 500 * kMegabyte;

}  // namespace

void setPreviewFps(int fps, bool forceUse) {
    av_log(nullptr, AV_LOG_WARNING, "setPreviewFps previewFps=%d->%d, forceUse=%d\n",
           s_previewFps.load(), fps, forceUse);
    s_previewFps = fps;
    s_forceUsePreviewFps = forceUse;
}

void setMaxPreviewFps(int fps) {
    const int ceiling = std::min(fps, s_maxPreviewFps.load());
    s_maxPreviewFps = ceiling;
    av_log(nullptr, AV_LOG_WARNING, "setMaxPreviewFps fps=%d, realFps=%d\n", fps, ceiling);
}

int getPreviewFps() {
    constexpr int kLowestFps = 8;
    const int fps = s_previewFps;
    // With a rate of 60 and a ceiling of 40 this gives 40, or 60 when forced; a rate of 5 gives 8
    // either way.
    return std::max(s_forceUsePreviewFps ? fps : std::min(fps, s_maxPreviewFps.load()), kLowestFps);
}

void setMaxPreviewSize(KGL::Extent2D size) {
    const KGL::Extent2D old = s_maxPreviewSize.exchange(size);
    av_log(nullptr, AV_LOG_WARNING, "setMaxPreviewSize %dx%d->%dx%d\n", old.width, old.height,
           size.width, size.height);
}

KGL::Extent2D getMaxPreviewSize() {
    return s_maxPreviewSize;
}

void setEncodeThreads(int threads) {
    s_encThreads = std::max(threads, 0);
}

int getEncodeThreads() {
    const int memory = getTotalMemoryMB();
    const int threads = s_encThreads;
    if (memory >= 3500) return threads;
    const int most = memory < 2500 ? 2 : 4;
    // Below 2500 MB, 1 and 2 stand and other settings, 0 included, become 3; from there to 3499
    // MB, 1 to 4 stand and the rest become 5.
    return threads >= 1 && threads <= most ? threads : most + 1;
}

int64_t getTotalMemory() {
    const auto memory = platform::readMemoryStatus();
    return memory ? memory->free + memory->active + memory->inactive : kMemoryWhenUnknown;
}

int64_t getAvailableMemory() {
    const auto memory = platform::readMemoryStatus();
    return memory ? memory->free + memory->inactive : kMemoryWhenUnknown;
}

int getTotalMemoryMB() {
    static const int megabytes = static_cast<int>(getTotalMemory() / kMegabyte);
    av_log(nullptr, AV_LOG_INFO, "getTotalMemoryMB: %d MB\n", megabytes);
    return megabytes;
}

int loglevel_app_to_av(app_LogPriority priority) {
    static constexpr int kLevels[] = {AV_LOG_DEBUG, AV_LOG_INFO,  AV_LOG_WARNING,
                                      AV_LOG_ERROR, AV_LOG_FATAL, AV_LOG_PANIC};
    // Too high a priority falls back to warnings; a negative one counts as debug.
    if (priority > kAppLogPanic) return AV_LOG_WARNING;
    return kLevels[std::max<int>(priority, kAppLogDebug)];
}

void setlogLevel(app_LogPriority priority) {
    av_log_set_level(loglevel_app_to_av(priority));
}

}  // namespace duzevuzuve

void initPreviewInfo() {
    const int memory = duzevuzuve::getTotalMemoryMB();
    if (memory >= 3000) return;
    duzevuzuve::setMaxPreviewFps(memory >= 2000 ? 40 : 30);
    duzevuzuve::setMaxPreviewSize({1280, 720});
}
