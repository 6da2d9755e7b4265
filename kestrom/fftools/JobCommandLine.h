#pragma once

#include "kestrom/fftools/FFmpegTool.h"

namespace duzevuzuve {

// As video_edit_with_cb(), for the engine's own command lines. Pictures are timed as the other jobs
// time them (see is_cmd_job() in deps/fftools), and a stream that can't be decoded makes an event.
void runJobCommandLine(int argc, char** argv, video_edit_callbacks* callbacks);

}  // namespace duzevuzuve
