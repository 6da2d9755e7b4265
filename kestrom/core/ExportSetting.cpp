/*
 * Fills the gaps in an export request and brings it within limits. normalizeSetting() lets the
 * file's ending settle the type, and kind() then looks up that type's limits in a fixed table. The
 * order matters: size and frame rate are settled before the bit rates that derive from them, and
 * channels before the audio bit rate.
 */
#include "kestrom/core/ExportSetting.h"

#include <algorithm>
#include <climits>

#include "kestrom/core/EngineSettings.h"
#include "kestrom/core/ExportDefaults.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/core/SizeUtils.h"

namespace duzevuzuve {
namespace {

constexpr int kAnyRate = INT_MAX;
constexpr int kFastestGif = 50;  // browsers show a picture of 1/100 s for 1/10 s

const ExportKind kKinds[] = {
    {.type = kExportVideo,
     .codecs = {"", "libx264", "h264", "libx265"},
     .hasSound = true,
     .hasMuxer = true,
     .usualRate = 30,
     .fastestRate = kAnyRate,
     .pathError = "AVMuxerStartError"},
    {.type = kExportGif,
     .endings = {".gif"},
     .hasSound = false,
     .hasMuxer = true,
     .usualRate = 8,
     .fastestRate = kFastestGif,
     .pathError = "AVMuxerStartError"},
    {.type = kExportImage,
     .endings = {".jpg", ".jpeg"},
     .hasSound = false,
     .hasMuxer = false,
     .usualRate = 30,
     .fastestRate = kAnyRate,
     .pathError = "writeToFileFailed"},
};
// Has no consumer, which ends the export.
const ExportKind kUnknown{.type = ExportType(-1),
                          .hasSound = false,
                          .hasMuxer = true,
                          .usualRate = 30,
                          .fastestRate = kAnyRate,
                          .pathError = "AVMuxerStartError"};

}  // namespace

const ExportKind& ExportSetting::kind() const {
    // A type that isn't listed gets kUnknown; the table and kUnknown live as long as the program,
    // so the reference stays valid.
    const auto* found = std::ranges::find(kKinds, exportType, &ExportKind::type);
    return found != std::end(kKinds) ? *found : kUnknown;
}

void ExportSetting::normalizeSetting() {
    // A ".jpg" path makes this an image export whatever type was set; a path that matches no
    // ending leaves the type alone.
    for (const ExportKind& kind : kKinds)
        if (std::ranges::count(kind.endings, findSuffix(path)) > 0) exportType = kind.type;

    VideoEncSetting& video = vsetting;
    // Negative sides become 0 first, or the conversion to unsigned would make them huge.
    const KGL::Extent2D size = limitMaxSize(
        {uint32_t(std::max(video.width, 0)), uint32_t(std::max(video.height, 0))}, 3840);
    // Both sides are rounded up: 1918x1078 becomes 1920x1080.
    video.width = int(size.width + 7) / 8 * 8;
    video.height = int(size.height + 3) / 4 * 4;
    if (video.framerate <= 0) video.framerate = kind().usualRate;
    // A GIF asked for at 60 fps drops to 50; the other kinds keep their rate.
    video.framerate = std::min(video.framerate, kind().fastestRate);
    if (video.threads <= 0) video.threads = getEncodeThreads();
    video.checkQuality();
    video.checkBitrate();

    AudioEncSetting& audio = asetting;
    if (audio.channels <= 0) audio.channels = 2;
    if (audio.samplerate <= 0) audio.samplerate = 44100;
    // 64000 for each channel, but for two at most: mono gets 64000, six channels get 128000.
    if (audio.bitrate <= 0) audio.bitrate = 64000 * std::min(audio.channels, 2);

    av_log(nullptr, AV_LOG_INFO, "export file = %s, exportType =%d\n", path.c_str(), exportType);
    video.print();
    audio.print();
}

}  // namespace duzevuzuve
