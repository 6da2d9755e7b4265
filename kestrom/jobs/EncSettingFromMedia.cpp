#include "kestrom/jobs/EncSettingFromMedia.h"

#include <algorithm>
#include <cmath>

#include "kestrom/core/ExportDefaults.h"
#include "kestrom/core/SizeUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {
namespace {

constexpr int kHighestFps = 60;

// Whoever stored 29.97 as 29 wants no picture left out.
bool isOwnRate(int fps, const MediaInfo& info) {
    return fps < 1 || fps == int(info.frameRate);
}

// MPEG-2 and RealMedia show each picture for one step: until a later one comes, it is repeated.
bool hasNoGaps(VideoFormatID format) {
    const AVCodecID codec = get_videoconverter_codec_id(format);
    return codec == AV_CODEC_ID_MPEG2VIDEO || codec == AV_CODEC_ID_RV20;
}

constexpr int kLowestFps = 8;
constexpr float kFewerThanAnyFilm = 20;

bool isUneven(const MediaInfo& info) {
    return !info.steadyRate || hasLongStands(info);
}

// As many pictures a second as a format needs that counts them. A film that stands still at times
// has more elsewhere than its mean says.
int countingRate(const MediaInfo& info) {
    constexpr int kUsual = 30;
    const int mean = std::min(int(info.frameRate + 0.5F), kHighestFps);
    if (!isUneven(info)) return mean;
    const float quickest = info.quickestRate;  // of some films merely the ticks of their clock
    if (quickest >= kFewerThanAnyFilm && quickest <= kHighestFps)
        return std::max(mean, int(quickest + 0.5F));
    return info.frameRate < kFewerThanAnyFilm ? kUsual : mean;
}

}  // namespace

bool hasLongStands(const MediaInfo& info) {
    // Some containers tell a mean only, which no camera has then.
    const float rate = info.frameRate;
    const bool usual = rate >= kLowestFps && std::abs(rate - std::round(rate)) < 0.05F;
    return rate < kFewerThanAnyFilm && !(info.steadyRate && usual);
}

void checkVideoEncSizeFPSFromMediaInfo(VideoEncSetting& setting, const MediaInfo& info,
                                       int maxFps) {
    KGL::Extent2D size{uint32_t(info.width), uint32_t(info.height)};
    if (setting.width > 0 && setting.height > 0) {
        const auto even = [](int side) { return uint32_t(side + side % 2); };
        size = shrinkInto(size, {even(setting.width), even(setting.height)});
    }
    size = checkExportSizeBySystemMemory(size);
    setting.width = int(size.width);
    setting.height = int(size.height);

    const int fps = std::min(int(info.frameRate + 0.5F), maxFps);
    if (setting.framerate < 1 || setting.framerate > fps) setting.framerate = fps;
    setting.framerate = std::max(setting.framerate, kLowestFps);
}

void fitVideoEncSetting(VideoEncSetting& setting, const MediaInfo& info, VideoFormatID format) {
    const int asked = isOwnRate(setting.framerate, info) ? 0 : setting.framerate;
    setting.framerate = asked;
    checkVideoEncSizeFPSFromMediaInfo(setting, info, kHighestFps);
    if (countsPictures(format)) {
        const int most = countingRate(info);
        setting.framerate = std::max(asked > 0 ? std::min(asked, most) : most, kLowestFps);
    }
    constexpr int kMpeg2Rates[] = {24, 25, 30, 50, kHighestFps};
    if (hasNoGaps(format))
        setting.framerate = *std::ranges::lower_bound(kMpeg2Rates, setting.framerate);
    if (format == kVideoRm) {
        const KGL::Extent2D size =
            zoomResolution({uint32_t(setting.width), uint32_t(setting.height)}, {1280, 720}, true);
        setting.width = int(size.width);
        setting.height = int(size.height);
    }
    const int step = getSideStep(format);
    setting.width = std::max(setting.width / step, 1) * step;
    setting.height = std::max(setting.height / step, 1) * step;
    constexpr float kShortestGop = 0.2F;  // seconds
    if (setting.gopsec <= kShortestGop)
        setting.gopsec = std::max(mediaInfo_GopSize(info), kShortestGop);
    setting.checkQuality();
    setting.checkBitrate();
    if (format == kVideoRm) setting.swbitrate /= 2;
    if (setting.maxbframes < 1) setting.maxbframes = info.videoDelay < 1 ? 1 : 2;
    // AVI says when to decode a picture, and lets players guess when to show it.
    const bool guessed = get_videoconverter_muxer_name(format) == "avi" && isUneven(info);
    if (guessed || !takesBFrames(format)) setting.maxbframes = 0;
}

std::string getRhythmFilter(int askedFps, const VideoEncSetting& fitted, const MediaInfo& info,
                            VideoFormatID format) {
    const bool own = isOwnRate(askedFps, info), counted = countsPictures(format);
    const int limit = own ? kHighestFps : std::clamp(askedFps, kLowestFps, kHighestFps);
    const int fps = counted ? fitted.framerate : limit;
    const bool slower = fps < int(info.frameRate + 0.5F);
    // An uneven film that stands still for a while hurries elsewhere.
    if (!counted && !slower && (own || info.steadyRate)) return "null";

    // Where none has to go, they may come early.
    const double early = slower && info.steadyRate ? 0.05 : 0.45;
    std::string chosen = vformat2string("thin=rate=%d:early=%.2f", fps, early);
    // The last picture before a stand is the one to stay.
    if (counted && isUneven(info) && fps < countingRate(info))
        chosen =
            vformat2string("setpts=PTS+1/(16*%d*TB),", fps) + getFFmpegImageFpsDesc(nullptr, fps);
    if (!counted && !info.steadyRate) return chosen;
    // Each gets the nearest period that no other has; variable 0 holds the next free one.
    return chosen + vformat2string(",settb=1/%d,setpts='st(0,max(ld(0),PTS)+1)-1'", fps) +
           (hasNoGaps(format) ? vformat2string(",fps=%d:start_time=0", fps) : "");
}

std::string getDownmixFilter(int from, int to) {
    if (to < 1 || to > 2 || from <= to) return {};
    std::string filters;
    if (from > 2) filters = "aresample=ocl=stereo:osf=fltp,alimiter=level=0:limit=0.95";
    if (to == 1) appendFilterString(filters, ",", "aresample=ocl=mono:rematrix_maxval=1");
    return filters;
}

// AAC takes next to nothing for silence, and MP3 the lowest rate that it has. What a film tells is
// a mean, and what a transport stream or an MP3 without an index tells is that of its beginning: so
// little says nothing of the sound behind it.
static bool isRateOfSilence(const MediaInfo& info) {
    constexpr int64_t kLeast = 32000;  // a channel
    const int64_t rate = info.audioBitRate;
    const bool isLowestOfMp3 =
        info.audioCodecId == AV_CODEC_ID_MP3 && rate == (info.sampleRate < 32000 ? 8000 : 32000);
    return (info.audioCodecId == AV_CODEC_ID_AAC || isLowestOfMp3) &&
           rate < kLeast * std::clamp(info.channels, 1, 2);
}

void checkAudioEncSettingFromMediaInfo(AudioEncSetting& setting, const MediaInfo& info,
                                       bool clampBitrate) {
    if (setting.samplerate < 1) setting.samplerate = std::clamp(info.sampleRate, 22050, 44100);
    if (setting.channels < 1) setting.channels = info.channels >= 2 ? 2 : 1;
    if (setting.bitrate < 1 && !isRateOfSilence(info)) setting.bitrate = info.audioBitRate;
    if (setting.bitrate < 1) setting.bitrate = info.channels == 1 ? 64000 : 128000;
    if (clampBitrate) setting.bitrate = std::clamp<int64_t>(setting.bitrate, 48000, 128000);
}

int64_t video_compress_get_bitrate(const MediaInfo& info) {
    VideoEncSetting setting;
    checkVideoEncSizeFPSFromMediaInfo(setting, info, 60);
    const int64_t usual = getCompressSwBitrate({uint32_t(setting.width), uint32_t(setting.height)},
                                               setting.framerate);
    return std::max(std::min(info.videoBitRate, usual), usual / 4);
}

}  // namespace duzevuzuve
