#pragma once

#include <cstdint>
#include <string>

struct AVFormatContext;

namespace platform {

// A slide may stand as long.
constexpr int64_t kLongestPictureUs = 3'600'000'000;

// In bytes.
struct FilePart {
    int64_t begin = 0;
    int64_t end = 0;  // 0: the file's
};

// Opens a film, a song or a picture as a file of this device, and nothing else: no path leads to
// the network, and no file makes its reader open another one, as a playlist would. A context
// that brings its own bytes needs no path. A part of a file is read as if there were nothing else.
// Returns 0 or a negative FFmpeg error.
int openMediaFile(AVFormatContext** context, const std::string& path, const FilePart& part = {});

// The part's address, for FFmpeg.
std::string mediaAddress(const std::string& path, const FilePart& part);

}  // namespace platform
