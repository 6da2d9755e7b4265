#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/core/AVStreamParameters.h"
#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/DataBuffer.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// The thumbnails of one fragment of a film, from a key frame to a later one, as a small H.264 film.
struct VideoFragThumbData {
    AVTimeRange range;
    int32_t width = 0;
    int32_t height = 0;
    int32_t frameRate = 0;
    std::map<std::string, std::string> metadata;  // what the colours mean, in FFmpeg's names
    std::shared_ptr<DataBuffer> extradata;
    std::vector<std::shared_ptr<AVPacket>> packets;  // in the order of their times

    void setMetaDictFromAVFrame(const AVFrame& frame);
    // What a decoder has to know.
    void obtainStreamParameters(AVStreamParameters& out) const;
};

}  // namespace duzevuzuve
