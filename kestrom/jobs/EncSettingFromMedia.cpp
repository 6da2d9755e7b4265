#include "kestrom/jobs/EncSettingFromMedia.h"

#include <algorithm>

#include "kestrom/core/ExportDefaults.h"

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

int64_t video_compress_get_bitrate(const MediaInfo& info) {
    VideoEncSetting setting;
    checkVideoEncSizeFPSFromMediaInfo(setting, info, 60);
    const int64_t usual = getCompressSwBitrate({uint32_t(setting.width), uint32_t(setting.height)},
                                               setting.framerate);
    return std::max(std::min(info.videoBitRate, usual), usual / 4);
}

}  // namespace duzevuzuve
