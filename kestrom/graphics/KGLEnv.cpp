/*
 * Routes KGL's log lines to av_vlog and its events to the global event reporter.
 */
#include "kestrom/graphics/KGLEnv.h"

#include "kestrom/core/EventReporter.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/kgl/Log.h"

void initKGLEnv() {
    KGL::Log::kgl_log_set_callback(av_vlog);
    KGL::Log::kgl_event_set_callback(duzevuzuve::reportGlobalEventForKGL);
}
