#pragma once

#include <cstdint>

#include "kestrom/core/EncSetting.h"
#include "kestrom/media/demux/MediaInfo.h"

// Encoder settings that follow from the file a job reads.
namespace duzevuzuve {

// Fits size and frame rate: never above the file's, the device's memory or maxFps.
void checkVideoEncSizeFPSFromMediaInfo(VideoEncSetting& setting, const MediaInfo& info, int maxFps);

// The bit/s that a compression of the file's video uses.
int64_t video_compress_get_bitrate(const MediaInfo& info);

}  // namespace duzevuzuve
