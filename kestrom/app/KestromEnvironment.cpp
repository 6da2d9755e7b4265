/*
 * Prepares the process for the engine and writes FFmpeg's log messages as prefixed lines to
 * standard error. When initEnv() is called again, the registration and the log callback are
 * repeated, but the memory pools and KGL are set up just once.
 */
#include "kestrom/app/KestromEnvironment.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <string_view>

#include "kestrom/app/Registrations.h"
#include "kestrom/core/EngineSettings.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/graphics/KGLEnv.h"
#include "platform/Memory.h"

namespace {

// One line a message, however it ends.
void log_callback_ios(void* context, int level, const char* format, va_list arguments) {
    // FFmpeg notes here whether the next message begins a line; one for each thread keeps their
    // messages from mixing up this state.
    thread_local int lineStart = 1;
    char text[1024];
    av_log_format_line(context, level, format, arguments, text, sizeof text, &lineStart);
    std::string_view line(text);
    if (line.empty()) return;  // with that, the command line tool only flushes the log
    if (line.ends_with('\n')) line.remove_suffix(1);
    fprintf(stderr, "jqffmpeg: %.*s\n", int(line.size()), line.data());
}

}  // namespace

void KestromEnvironment::initEnv() {
    registerEngine();
    static std::once_flag first;
    std::call_once(first, [] {
        platform::shareMemoryPools();
        initKGLEnv();
    });
    av_log_set_callback(log_callback_ios);
}

void KestromEnvironment::setLogLevel(unsigned level) {
    duzevuzuve::setlogLevel(duzevuzuve::app_LogPriority(int32_t(level)));
}
