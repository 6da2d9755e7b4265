/*
 * Opens media with FFmpeg under two whitelists, one of formats and one of protocols, which also
 * bind whatever the demuxer opens itself. A part of a file is expressed in the address, so the
 * demuxer needs no knowledge of it.
 */
#include "platform/MediaFile.h"

#include <algorithm>
#include <iterator>
#include <string_view>

extern "C" {
#include <libavformat/avformat.h>
}

namespace platform {

namespace {

// Their files only name others.
constexpr std::string_view kPlaylists[] = {"hls", "concat", "sdp"};

std::string formatsOfMedia() {
    std::string names;
    void* position = nullptr;
    while (const AVInputFormat* format = av_demuxer_iterate(&position))
        if (std::ranges::find(kPlaylists, format->name) == std::end(kPlaylists))
            names += (names.empty() ? "" : ",") + std::string(format->name);
    return names;
}

}  // namespace

// Bytes 100 to 300 of /a.mp4 become "subfile,,start,100,end,300,,:file:/a.mp4". The prefix "file:"
// keeps a colon in the path from being read as a protocol.
std::string mediaAddress(const std::string& path, const FilePart& part) {
    const std::string file = "file:" + path;
    if (part.begin == 0 && part.end == 0) return file;
    return "subfile,,start," + std::to_string(part.begin) + ",end," + std::to_string(part.end) +
           ",,:" + file;
}

int openMediaFile(AVFormatContext** context, const std::string& path, const FilePart& part) {
    static const std::string formats = formatsOfMedia();
    AVDictionary* options = nullptr;
    av_dict_set(&options, "format_whitelist", formats.c_str(), 0);
    // subfile opens the address inside it through file, so parts need both.
    av_dict_set(&options, "protocol_whitelist", "file,subfile", 0);
    const int result =
        avformat_open_input(context, mediaAddress(path, part).c_str(), nullptr, &options);
    // FFmpeg leaves the options it didn't use in the dictionary, so it is freed after success and
    // failure alike.
    av_dict_free(&options);
    // The reader of transport streams has a picture only once the next one begins.
    if (result >= 0 && std::string_view((*context)->iformat->name) == "mpegts")
        (*context)->max_analyze_duration = kLongestPictureUs;
    return result;
}

}  // namespace platform
