/*
 * Looks for a reason why an export would fail and returns the first one found, or nothing. The
 * settings and the film are checked first; the target comes last, since that test goes to the disk
 * and tries to create a file.
 */
#include "kestrom/playback/ExportCheck.h"

#include <algorithm>
#include <filesystem>

#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PathUtils.h"
#include "kestrom/timeline/Timeline.h"
#include "platform/FileReplacement.h"

namespace duzevuzuve {
namespace {

// Why nothing can be written to the path; empty when something can.
std::string findTargetObstacle(const ExportSetting& setting, const Timeline& timeline) {
    const std::string path = translateFilePath(setting.path);
    if (timeline.getSourceManager()->plays(path)) return "the film itself uses this file";
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    std::error_code error;
    // A bare name such as film.mp4 has no parent path and needs no folder check. With the error
    // code exists() doesn't throw; a folder that can't be examined counts as absent.
    if (!folder.empty() && !std::filesystem::exists(folder, error))
        return "there is no folder " + folder.string();
    if (const int cause = platform::FileReplacement(path).create()) return describeError(cause);
    if (!setting.kind().hasMuxer) return {};
    const AVOutputFormat* format = av_guess_format(nullptr, path.c_str(), nullptr);
    // FFmpeg picks the muxer by the ending. A muxer with AVFMT_NOFILE doesn't write through an
    // opened file: film.png finds the image muxer and is refused.
    const bool known = format && !(format->flags & AVFMT_NOFILE);
    return known ? "" : "films don't have this ending";
}

}  // namespace

std::optional<EngineError> findExportObstacle(const ExportSetting& setting,
                                              const Timeline& timeline) {
    if (setting.path.empty()) return EngineError("there is no path to export to");
    if (const std::string error = timeline.findMediaError(); !error.empty())
        return EngineError(error);
    if (timeline.getDuration() <= 0) return EngineError("the film is empty");
    const std::string& codec = setting.vsetting.codecname;
    const ExportKind& kind = setting.kind();
    // An empty list means that this kind of export doesn't restrict the codec name.
    if (!kind.codecs.empty() && std::ranges::count(kind.codecs, codec) == 0)
        return EngineError("startEncoding", "there is no encoder called " + codec);
    // Zeros and less leave the choice to the engine.
    const AudioEncSetting& sound = setting.asetting;
    // FFmpeg gives 0 for a channel count that has no default layout.
    if (sound.channels > 0 && av_get_default_channel_layout(sound.channels) == 0)
        return EngineError("sound can't have " + std::to_string(sound.channels) + " channels");
    constexpr int kHighestRate = 384000;
    // 384000 itself still passes, 384001 doesn't.
    if (sound.samplerate > kHighestRate)
        return EngineError("sound can't have " + std::to_string(sound.samplerate) +
                           " samples a second");
    if (const std::string reason = findTargetObstacle(setting, timeline); !reason.empty())
        return EngineError(kind.pathError, setting.path + ": " + reason);
    return std::nullopt;
}

}  // namespace duzevuzuve
