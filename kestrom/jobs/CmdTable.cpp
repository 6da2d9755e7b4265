#include "kestrom/jobs/CmdTable.h"

#include <algorithm>

#include "kestrom/core/PathUtils.h"
#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/MediaFormats.h"

namespace duzevuzuve {
namespace {

// A line in a list of files. The list comes from no file, so each path names its protocol.
std::string listed(const std::string& path, const platform::FilePart& part) {
    std::string line = "file '";
    for (const char c : platform::mediaAddress(path, part))
        line += c == '\'' ? "'\\''" : std::string(1, c);
    return line + "'\n";
}

// How much earlier than the start the tool must begin to read a film, us. In programme and
// transport streams it would come to any picture, and not to one that can be decoded by itself; in
// movies sometimes to a key frame that is too late or not whole, and just behind an FLV's beginning
// to no place at all. The sound of an MP3 needs what was before it, and Matroska's reader leaves
// out the packet that the start lies in, which may last half a second.
int64_t findSeekLead(const std::string& path, int64_t start, const MediaInfo& info, bool copies) {
    constexpr int64_t kMs = 1000;  // the tool is told whole milliseconds
    if (start <= 0) return 0;
    int64_t from = start;
    const auto isIn = [&info](const char* container) {
        return info.containerName.starts_with(container);
    };
    if (!copies && (mediaInfo_ACodecIsMp3(info) || isIn("matroska"))) from -= kToolSoundLeadUs;
    if (isIn("flv") && start < kToolSoundLeadUs)
        from = 0;
    else if (mediaInfo_VideoValid(info) && isIn("mpeg"))
        from = std::min(JobInput(path).findDecodingStart(start), start - kToolSoundLeadUs);
    else if (mediaInfo_VideoValid(info) && (isIn("mov") || isIn("matroska") || isIn("flv")))
        from = std::min(from, JobInput(path).findMovieSeek(start));
    return (start / kMs - std::max<int64_t>(from, 0) / kMs) * kMs;
}

}  // namespace

void CmdTable::addPairOption(const std::string& name, const std::string& value) {
    addSingleOption(name);
    addSingleOption(value);
}

void CmdTable::addInputOption(JobInput& input, bool trimAfterInput, bool trustSeek, bool copies) {
    input.checkInput();
    addInputOption(input.path, input.trim, input.info, trimAfterInput, trustSeek, copies);
}

void CmdTable::addInputOption(const std::string& path, const AVTimeRange& trim,
                              const MediaInfo& info, bool trimAfterInput, bool trustSeek,
                              bool copies) {
    const auto start = [&] {
        if (trim.getStartUs() > 0) addPairOption("-ss", TimeFormatConvert(trim.getStartUs()));
    };
    const auto duration = [&] {
        if (trim.getEndUs() < info.duration) addOutDur(trim.getDuration());
    };
    const bool seek = !trimAfterInput || trustSeek || mediaInfo_SeekIsValid(info);
    const int64_t lead = seek ? findSeekLead(path, trim.getStartUs(), info, copies) : 0;
    if (lead > 0) {
        // Reads from there on, and drops what is shown before the start.
        addPairOption("-ss", TimeFormatConvert(trim.getStartUs() - lead));
        addPairOption("-itsoffset", "-" + TimeFormatConvert(lead));
    } else if (seek) {
        start();
    }
    if (!trimAfterInput) duration();
    if (info.containerName == "mpegts")  // as openMediaFile()
        addPairOption("-analyzeduration", std::to_string(platform::kLongestPictureUs));
    if (info.x264Build > 0) addPairOption("-x264_build", std::to_string(info.x264Build));
    if (info.pieces.empty())
        addPairOption("-i", fileArgument(path));
    else
        addPiecesOption(translateFilePath(path), info.pieces);
    inputs_.emplace_back(path);
    inputs_.back().trim = trim;
    inputs_.back().info = info;
    if (!seek) start();
    if (trimAfterInput) duration();
}

void CmdTable::addConcatOption(const std::vector<std::string>& paths,
                               const std::vector<int64_t>& lengths) {
    std::string list;
    for (size_t i = 0; i < paths.size(); ++i) {
        list += listed(translateFilePath(paths[i]), {});
        if (i < lengths.size()) list += "duration " + std::to_string(lengths[i]) + "us\n";
        inputs_.emplace_back(paths[i]);
    }
    addListOption(list);
}

bool CmdTable::takes(const Input& input, bool audio) const {
    return (input.streams & (audio ? kDemuxAudio : kDemuxVideo)) &&
           std::ranges::count(arguments_, audio ? "-an" : "-vn") == 0;
}

void CmdTable::addPiecesOption(const std::string& path, const std::vector<MediaPiece>& pieces) {
    std::string list;
    for (const MediaPiece& piece : pieces)
        list += listed(path, piece.part) + "duration " + std::to_string(piece.duration) + "us\n";
    addPairOption("-segment_time_metadata", "1");  // tells the tool where one begins
    addListOption(list);
}

void CmdTable::addListOption(const std::string& list) {
    addPairOption("-f", "concat");
    addPairOption("-safe", "0");
    addPairOption("-i", "data:text/plain," + list);
}

void CmdTable::addVideoFormatOption(int width, int height, int fps, AVPixelFormat format) {
    if (width > 0 && height > 0)
        addPairOption("-s", std::to_string(width) + "x" + std::to_string(height));
    if (fps > 0) addPairOption("-r", std::to_string(fps));
    if (const char* name = av_get_pix_fmt_name(format)) addPairOption("-pix_fmt", name);
}

void CmdTable::addAudioFormatOption(int sampleRate, int channels) {
    if (sampleRate > 0) addPairOption("-ar", std::to_string(sampleRate));
    if (channels > 0) addPairOption("-ac", std::to_string(channels));
}

void CmdTable::addCodecBitrateOption(int64_t bitRate, bool audio) {
    if (bitRate > 0) addPairOption(audio ? "-ab" : "-vb", std::to_string(bitRate));
}

void CmdTable::addAudioCopyOption(const MediaInfo& info, bool headersApart) {
    addPairOption("-acodec", "copy");
    if (headersApart && mediaInfo_IsRawADTSAAC(info)) addPairOption("-bsf:a", "aac_adtstoasc");
}

void CmdTable::addVideoCopyOption(const MediaInfo& info, bool headersApart) {
    addPairOption("-vcodec", "copy");
    // The first filter repeats them only at true key frames.
    if (!headersApart && info.videoCodecId == AV_CODEC_ID_H264)
        addPairOption("-bsf:v", "h264_mp4toannexb,dump_extra");
}

void CmdTable::addVideoEncParaOption(VideoEncSetting& setting) {
    const auto add = [this](const char* name, int64_t value) {
        addPairOption(name, std::to_string(value));
    };
    if (setting.codecname == "libx265") setting.profile = "main";
    addVideoFormatOption(setting.width, setting.height, setting.framerate, AV_PIX_FMT_YUV420P);
    const bool x264or5 = setting.codecname == "libx264" || setting.codecname == "libx265";
    if (!x264or5 || setting.rcmode != kRateConstantQuantiser)  // x265 would follow both
        addCodecBitrateOption(setting.swbitrate, false);
    if (x264or5) {
        if (!setting.profile.empty()) addPairOption("-profile:v", setting.profile);
        if (!setting.preset.empty()) addPairOption("-preset", setting.preset);
        switch (setting.rcmode) {
            case kRateConstantQuality:
                add("-crf", setting.crf);
                break;
            case kRateCappedAverage:
                if (setting.swmaxrate > setting.swbitrate) add("-maxrate", setting.swmaxrate);
                if (setting.swbufsize > setting.swbitrate) add("-bufsize", setting.swbufsize);
                break;
            case kRateConstantQuantiser:
                add("-qp", setting.qp);
                break;
            case kRateConstant:
                add("-maxrate", setting.swbitrate);
                add("-bufsize", setting.swbitrate);
                break;
            default:  // the average bit rate alone
                break;
        }
    }
    if (setting.refs > 0) add("-refs", setting.refs);
    if (setting.maxbframes >= 0) add("-bf", setting.maxbframes);
    if (setting.gopsec > 0) {
        const int rate = setting.framerate < 1 ? 25 : setting.framerate;
        add("-g", int64_t(std::clamp(setting.gopsec * float(rate), 1.0F, 250.0F)));
    }
    if (!setting.codecname.empty()) addPairOption("-vcodec", setting.codecname);
}

void CmdTable::addOriention(VideoOrientation orientation) {
    if (orientation != kOrientation0)
        addPairOption("-metadata:s:v:0", "rotate=" + std::to_string(90 * orientation));
}

void CmdTable::addOutDur(int64_t us) {
    addPairOption("-t", TimeFormatConvert(us));
}

void CmdTable::addOutFileOption(const std::string& path) {
    addPairOption("-strict", "experimental");
    addPairOption("-y", path);
    outFile_ = path;
}

namespace {

// Other codecs put a little silence before and behind the sound: a hole wherever it goes on.
std::shared_ptr<CmdTable> finishAudio(std::shared_ptr<CmdTable> table, const std::string& outPath) {
    table->addPairOption("-acodec", "flac");
    table->addSingleOption("-vn");
    table->addOutFileOption(outPath);
    return table;
}

}  // namespace

std::shared_ptr<CmdTable> makeTrimAudio2MP4CmdTable(const std::string& path, const MediaInfo& info,
                                                    const AVTimeRange& trim,
                                                    const std::string& outPath) {
    if (!mediaInfo_AudioValid(info)) return nullptr;
    auto table = std::make_shared<CmdTable>();
    table->addSingleOption("ffmpeg");
    if (mediaInfo_ContainerIsMp3(info)) table->addPairOption("-usetoc", "0");
    const int64_t start = trim.getStartUs(), lead = std::min(start, kToolSoundLeadUs);
    table->addInputOption(path, {start - lead, INT64_MAX}, info, true, true);
    if (lead > 0) table->addPairOption("-ss", TimeFormatConvert(lead));
    table->addPairOption("-af", kSteadySoundFilter);
    table->addOutDur(trim.getDuration());
    return finishAudio(table, outPath);
}

std::shared_ptr<CmdTable> makeLoopAudio2MP4CmdTable(const std::string& path, const MediaInfo& info,
                                                    const std::string& outPath, int64_t us) {
    if (!mediaInfo_AudioValid(info)) return nullptr;
    auto table = std::make_shared<CmdTable>();
    table->addSingleOption("ffmpeg");
    table->addPairOption("-stream_loop", "-1");
    table->addInputOption(path, {0, INT64_MAX}, info, true, true);
    table->addOutDur(us);
    return finishAudio(table, outPath);
}

std::shared_ptr<CmdTable> makeConcatCmdTable(const std::vector<std::string>& paths,
                                             const std::string& outPath, bool useGivenOrientation,
                                             VideoOrientation orientation,
                                             const std::vector<int64_t>& lengths) {
    std::vector<std::string> playable;
    std::vector<int64_t> played;
    VideoOrientation lastOrientation = kOrientation0;
    bool hasVideo = false;
    for (size_t i = 0; i < paths.size(); ++i) {
        const std::string& path = paths[i];
        if (path.find_first_of("\r\n") != std::string::npos) {
            av_log(nullptr, AV_LOG_ERROR, "a path with a line break can't be joined\n");
            return nullptr;
        }
        MediaInfo info;
        info.updateInfo(path);
        const bool video = mediaInfo_ContainVideo(info);
        if (!video && !mediaInfo_ContainAudio(info)) continue;
        playable.push_back(path);
        if (i < lengths.size()) played.push_back(lengths[i]);
        hasVideo |= video;
        if (video) lastOrientation = VideoOrientation(info.rotation);
    }
    if (playable.empty()) return nullptr;

    auto table = std::make_shared<CmdTable>();
    table->addSingleOption("ffmpeg");
    table->addConcatOption(playable, played);
    table->addPairOption("-c", "copy");
    table->addPairOption("-map_metadata", "0");
    if (hasVideo) {
        table->addOriention(useGivenOrientation ? orientation : lastOrientation);
        const std::string format = getCommandLineFormat(parseVideoFmt(outPath));
        if (!format.empty()) table->addPairOption("-f", format);
    }
    table->addOutFileOption(outPath);
    return table;
}

}  // namespace duzevuzuve
