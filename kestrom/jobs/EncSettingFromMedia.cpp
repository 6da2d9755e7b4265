#include "kestrom/jobs/EncSettingFromMedia.h"

#include <algorithm>

#include "kestrom/core/ExportDefaults.h"
#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {

void checkVideoEncSizeFPSFromMediaInfo(VideoEncSetting& setting, const MediaInfo& info,
                                       int maxFps) {
    const auto fitted = [](int wanted, int source) {
        return std::min(wanted + wanted % 2, source);
    };
    const bool sizeGiven = setting.width != 0 && setting.height != 0;
    const int width = sizeGiven ? fitted(setting.width, info.width) : info.width;
    const int height = sizeGiven ? fitted(setting.height, info.height) : info.height;
    const KGL::Extent2D size = checkExportSizeBySystemMemory({uint32_t(width), uint32_t(height)});
    setting.width = int(size.width);
    setting.height = int(size.height);

    const int fps = std::min(int(info.frameRate + 0.5F), maxFps);
    if (setting.framerate < 1 || setting.framerate > fps) setting.framerate = fps;
    setting.framerate = std::max(setting.framerate, 8);
}

void fitVideoEncSetting(VideoEncSetting& setting, const MediaInfo& info, VideoFormatID format) {
    checkVideoEncSizeFPSFromMediaInfo(setting, info, 60);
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
    if (setting.crf < 1)
        setting.crf = VideoEncSetting().crf;  // no profile here takes lossless film
    if (setting.qp < 1) setting.qp = VideoEncSetting().qp;
    setting.checkBitrate();
    if (format == kVideoRm) setting.swbitrate /= 2;
    if (setting.maxbframes < 1) setting.maxbframes = info.videoDelay < 1 ? 1 : 2;
    if (!takesBFrames(format)) setting.maxbframes = 0;
}

void checkAudioEncSettingFromMediaInfo(AudioEncSetting& setting, const MediaInfo& info,
                                       bool clampBitrate) {
    if (setting.samplerate < 1) setting.samplerate = std::clamp(info.sampleRate, 22050, 44100);
    if (setting.channels < 1) setting.channels = info.channels >= 2 ? 2 : 1;
    if (setting.bitrate < 1) setting.bitrate = info.audioBitRate;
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
