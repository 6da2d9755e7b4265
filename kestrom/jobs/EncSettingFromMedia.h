#pragma once

#include <cstdint>

#include "kestrom/core/EncSetting.h"
#include "kestrom/jobs/MediaFormats.h"
#include "kestrom/media/demux/MediaInfo.h"

// Encoder settings that follow from the file a job reads.
namespace duzevuzuve {

// Fits the film into the asked size, which is turned for films that stand where it lies, and the
// frame rate: never above the file's, the device's memory or maxFps.
void checkVideoEncSizeFPSFromMediaInfo(VideoEncSetting& setting, const MediaInfo& info, int maxFps);
// The same for a conversion, with key frames as often as the file has them, and a bit rate.
void fitVideoEncSetting(VideoEncSetting& setting, const MediaInfo& info, VideoFormatID format);
// Whether some of a film's pictures may stand for long: fewer come than in any film that moves.
bool hasLongStands(const MediaInfo& info);
// The filter that keeps a conversion's pictures to the asked rate, 0 for the film's own, and to the
// steps of a format that counts them. "null" where each is written at its own time.
std::string getRhythmFilter(int askedFps, const VideoEncSetting& fitted, const MediaInfo& info,
                            VideoFormatID format);

// Puts silence where a film's sound begins late or has a hole, which many formats can't tell.
// Nobody notices when it is less than 40 ms ahead of the pictures, and some clocks aren't exact.
constexpr char kSteadySoundFilter[] = "aresample=async=1:min_hard_comp=0.04:first_pts=0";
// Mixes sound into fewer channels. Voices stay as loud as they were, and what would be too loud is
// held back. Empty where there is nothing to do.
std::string getDownmixFilter(int from, int to);

// Fills in what was left open. Clamping keeps the bit rate within what a small file bears.
void checkAudioEncSettingFromMediaInfo(AudioEncSetting& setting, const MediaInfo& info,
                                       bool clampBitrate);

// The bit/s that a compression of the file's video uses.
int64_t video_compress_get_bitrate(const MediaInfo& info);

}  // namespace duzevuzuve
