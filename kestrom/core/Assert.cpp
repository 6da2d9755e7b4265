/*
 * Logs the broken condition with its place at panic level, then aborts the process.
 */
#include "kestrom/core/Assert.h"

#include <cstdlib>

#include "kestrom/core/FFmpeg.h"

void kestromAssertFailed(const char* condition, const char* file, int line) {
    av_log(nullptr, AV_LOG_PANIC, "Assertion %s failed at %s:%d\n", condition, file, line);
    std::abort();
}
