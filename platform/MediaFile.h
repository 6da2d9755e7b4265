#pragma once

#include <string>

struct AVFormatContext;

namespace platform {

// Opens a film, a song or a picture as a file of this device, and nothing else: no path leads to
// the network, and no file makes its reader open another one, as a playlist would. A context
// that brings its own bytes needs no path. Returns 0 or a negative FFmpeg error.
int openMediaFile(AVFormatContext** context, const std::string& path);

}  // namespace platform
