#include "kestrom/core/ExportSetting.h"

#include <algorithm>

#include "kestrom/core/EngineSettings.h"
#include "kestrom/core/ExportDefaults.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {

void ExportSetting::normalizeSetting() {
    const std::string extension = findSuffix(path);
    if (extension == ".gif") exportType = kExportGif;
    if (extension == ".jpg" || extension == ".jpeg") exportType = kExportImage;

    VideoEncSetting& video = vsetting;
    const KGL::Extent2D size = limitMaxSize(
        {uint32_t(std::max(video.width, 0)), uint32_t(std::max(video.height, 0))}, 3840);
    video.width = int(size.width + 7) / 8 * 8;
    video.height = int(size.height + 3) / 4 * 4;
    if (video.framerate <= 0) video.framerate = exportType == kExportGif ? 8 : 30;
    constexpr int kFastestGif = 50;  // browsers show a picture of 1/100 s for 1/10 s
    if (exportType == kExportGif) video.framerate = std::min(video.framerate, kFastestGif);
    if (video.threads <= 0) video.threads = getEncodeThreads();
    video.checkQuality();
    video.checkBitrate();

    AudioEncSetting& audio = asetting;
    if (audio.channels <= 0) audio.channels = 2;
    if (audio.samplerate <= 0) audio.samplerate = 44100;
    if (audio.bitrate <= 0) audio.bitrate = 64000 * std::min(audio.channels, 2);

    av_log(nullptr, AV_LOG_INFO, "export file = %s, exportType =%d\n", path.c_str(), exportType);
    video.print();
    audio.print();
}

}  // namespace duzevuzuve
