#pragma once

#include <cstdint>

#include "kestrom/core/Export.h"
#include "kestrom/core/FFmpegObjects.h"

// Runs ffmpeg command lines inside the process, one at a time however many threads ask.
extern "C" {

// How the caller follows a run. Every callback may be null. They are made on the caller's thread,
// must return soon, and must not start another run: that would wait for itself.
struct video_edit_callbacks {
    void* opaque;  // First argument of each callback.
    // One entry, "error": the stage that failed, a colon and the message. Read it with
    // avdictionary_value(), and copy what you keep.
    void (*event_cb)(void* opaque, AVDictionary* event);
    void (*progress_cb)(void* opaque, int64_t microseconds);  // How much has been written.
    int (*abort_cb)(void* opaque);  // Not 0: finish the files as they are and stop.
    int running;                    // Set to 1 for the length of the run.
};

// Takes what main() of the program would: `argv[0]` is its name. Always returns 0: a run has failed
// when it made an event. Nothing a command line says outlasts its run.
KESTROM_API int video_edit_with_cb(int argc, char** argv, video_edit_callbacks* callbacks);

// The log level of the whole process.
KESTROM_API void ffmpeg_set_loglevel(int level);

}  // extern "C"
