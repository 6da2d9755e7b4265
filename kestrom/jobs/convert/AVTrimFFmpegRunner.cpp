/*
 * Cuts and joins files by building FFmpeg command lines. A single input is trimmed straight into
 * the output; several become temporary pieces first, which a second kind of command then joins
 * without encoding. For each input the make functions decide whether its streams are copied or
 * encoded. That choice depends on joins_, cuts_ and follows_, which trimAndJoin() must set before
 * it calls trim(), as a piece that would do as a file of its own may not fit behind others.
 */
#include "kestrom/jobs/convert/AVTrimFFmpegRunner.h"

#include <algorithm>
#include <cstdlib>

#include "kestrom/core/PathUtils.h"
#include "kestrom/core/TimeCost.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/convert/EncodeOptions.h"
#include "kestrom/jobs/trim/Mp3Cutter.h"

namespace duzevuzuve {
namespace {

// A joined file has only the headers of its first piece. Some codecs can repeat theirs in front of
// key frames, as H.264 does by itself; of others, nothing but the same encoder's packets will do.
const char* getHeaderRepeater(int codec) {
    // Both filters work on packets and leave the pictures as they are, so they can be used on a
    // copied stream. Null means that no filter is added.
    return codec == AV_CODEC_ID_HEVC    ? "hevc_mp4toannexb"
           : codec == AV_CODEC_ID_MPEG4 ? "dump_extra"
                                        : nullptr;
}

// Whether the files' packets can stand in one file, behind each other.
bool areAlike(const std::vector<std::string>& files) {
    MediaInfo first;
    first.updateInfo(files[0]);
    if (!canBeCopied(first.videoCodecId)) return false;
    return std::all_of(files.begin() + 1, files.end(), [&first](const std::string& file) {
        MediaInfo info;
        info.updateInfo(file);
        // AVI counts time in frames, so a piece with another frame rate would play at the wrong
        // speed behind the first. Other containers store times, and their rates may differ.
        const bool inTime = info.containerName != "avi" || info.frameRate == first.frameRate;
        const bool video = info.videoCodecId == first.videoCodecId && info.width == first.width &&
                           info.height == first.height && info.rotation == first.rotation && inTime;
        const bool audio = info.audioCodecId == first.audioCodecId &&
                           info.sampleRate == first.sampleRate && info.channels == first.channels;
        // A piece may lack a stream that the first one has, but a stream that it does have must
        // match.
        return (video || !mediaInfo_ContainVideo(info)) && (audio || !mediaInfo_ContainAudio(info));
    });
}

}  // namespace

void AVTrimFFmpegRunner::threadLoopInternal() {
    const TimeCost cost("AVTrimFFmpegRunner");
    resetTaskDur();
    std::vector<JobInput> inputs;
    int64_t total = 0;
    for (int i = 0; desc_ && i < int(desc_->inputs.size()); ++i) {
        spareFile(desc_->inputs[i].path);
        const int64_t length = desc_->getInputRange(i).getDuration();
        // Empty ranges are left out before the inputs are counted: of two inputs with one empty,
        // the other is handled as a single file and isn't joined.
        if (length > 0) inputs.push_back(desc_->inputs[i]);
        total += length;
    }
    if (inputs.empty()) return void(reporter.fail("NoValidInputs"));
    const bool done = trimAndJoin(inputs, total);
    // Runs after a failure, too, and before success is reported.
    clearFileCache();
    if (done) reporter.complete();
}

bool AVTrimFFmpegRunner::trimAndJoin(std::vector<JobInput>& inputs, int64_t total) {
    addTaskDur(total);
    joins_ = inputs.size() > 1;
    cuts_ = std::ranges::any_of(inputs, &JobInput::needTrim);
    follows_ = false;
    if (!joins_) return trim(inputs[0], desc_->outFile);

    // The same length counts once for the trimming and once more for the joining: two cuts of 10 s
    // make 40 s of work.
    addTaskDur(total);
    const std::string suffix = findSuffix(desc_->outFile);
    // Sound ends with a whole packet, and its encoder's padding. An AVI has no other clock for it.
    const bool timed = get_videoconverter_muxer_name(parseVideoFmt(desc_->outFile)) != "avi";
    std::vector<std::string> pieces;
    std::vector<int64_t> lengths;
    for (JobInput& input : inputs) {
        // The list has one length for each piece, or stays empty when there is no video to keep or
        // the output is an AVI.
        if (keepVideo_ && timed) lengths.push_back(input.getRealEnd() - input.trim.getStartUs());
        pieces.push_back(newTemporaryFile(desc_->tmpDir, "trimAVClip", int(pieces.size()),
                                          suffix.empty() ? ".mp4" : suffix));
        if (!trim(input, pieces.back())) return false;
        // From the second input on, mustEncodeVideo() also asks whether the input can stand behind
        // others.
        follows_ = true;
    }
    // The pieces are compared and not the inputs, since encoding may have made alike what was
    // different before.
    if (!areAlike(pieces))
        return reporter.fail("files of different sizes or formats can't be joined uncoded");
    return runCmdTable(makeConcatCmdTable(pieces, desc_->outFile, false, kOrientation0, lengths),
                       total);
}

bool AVTrimFFmpegRunner::trim(JobInput& input, const std::string& target) {
    const auto table = std::make_shared<CmdTable>();
    const bool audioOnly = keepAudio_ && !keepVideo_;
    const std::string error = audioOnly ? makeAudioTrimCmdTable(input, target, *table)
                                        : makeAVTrimCmdTable(input, target, *table);
    if (!error.empty()) return reporter.fail(error);
    return runCmdTable(table, input.getRealEnd() - input.trim.getStartUs());
}

bool AVTrimFFmpegRunner::mustEncodeAudio(const MediaInfo& info, AudioFmtID format) const {
    // A codec with headers of its own is encoded for a join even if the output could hold it,
    // because the joined file has only the first piece's headers.
    return needTranscodeAudio(info, format) || (joins_ && needsOwnHeaders(info.audioCodecId));
}

std::string AVTrimFFmpegRunner::makeAudioTrimCmdTable(JobInput& input, const std::string& target,
                                                      CmdTable& table) {
    if (!mediaInfo_AudioValid(input.info)) return "input has no audio stream";
    const AudioFmtID format = parseAudioFmt(target, false);
    if (format == kAudioUnsupported) return "output format is not supported";
    table.addSingleOption("ffmpeg");
    const bool encodes = mustEncodeAudio(input.info, format);
    // addMp3Cut() brings its own inputs, and adds nothing to the table when it returns false. So
    // the plain input is added exactly when no cut piece stands in for it.
    if (encodes || !addMp3Cut(input, table)) table.addInputOption(input, true, false);
    if (encodes)
        addAudioEncCmdTable(table, &input.info, format, "-af", kSteadySoundFilter, {});
    else
        table.addAudioCopyOption(input.info, format != kAudioAac);
    // Without this, FFmpeg would take a cover picture in the source for a video stream and try to
    // write it as well.
    table.addSingleOption("-vn");
    table.addOutFileOption(target);
    return {};
}

// The tool would copy from any packet on, whose sound may need some packets before it.
bool AVTrimFFmpegRunner::addMp3Cut(const JobInput& input, CmdTable& table) {
    // A range from the very beginning has no earlier packets that its sound could need, so the
    // plain input will do.
    if (!mediaInfo_ACodecIsMp3(input.info) || input.trim.getStartUs() <= 0) return false;
    const std::string piece = newTemporaryFile(desc_->tmpDir, "trimMp3", 0, ".mp3");
    const Mp3Cut cut = joins_ ? Mp3Cut::kJoined : Mp3Cut::kAlone;
    if (!cutMp3(input.path, input.trim, piece, cut)) return false;
    // The order of the inputs matters: the cut piece is number 0, from which the sound is mapped,
    // and the source is number 1, from which the tags are taken.
    table.addPairOption("-i", fileArgument(piece));
    table.addInputOption(input.path, input.trim, input.info, false, true);  // for its tags
    table.addPairOption("-map", "0:a");
    table.addPairOption("-map_metadata", "1");
    return true;
}

std::string AVTrimFFmpegRunner::makeAVTrimCmdTable(JobInput& input, const std::string& target,
                                                   CmdTable& table) {
    const MediaInfo& info = input.info;
    const bool audio = mediaInfo_AudioValid(info), video = mediaInfo_VideoValid(info);
    if (!audio && !video) return "input has no av streams";
    const auto kept = DemuxMode((keepAudio_ ? kDemuxAudio : 0) | (keepVideo_ ? kDemuxVideo : 0));
    if (std::string error = input.findMissingDecoder(kept); !error.empty()) return error;
    const VideoFormatID format = parseVideoFmt(target);
    if (format == kVideoUnsupported) return "output format is not supported";
    // Decided before the input is added, because its options depend on whether the pictures are
    // copied.
    const bool encodesVideo = keepVideo_ && video && mustEncodeVideo(input, format);
    table.addSingleOption("ffmpeg");
    // It must stand before the input. FFmpeg would otherwise turn the pictures by itself when it
    // encodes, on top of what the filters or the output's rotation mark do here.
    if (video) table.addSingleOption("-noautorotate");
    table.addInputOption(input, true, false, !encodesVideo);

    const AudioFmtID audioFormat = getAudioFormat(format);
    if (!keepAudio_ || !audio)
        table.addSingleOption("-an");
    else if (mustEncodeAudio(info, audioFormat))
        addAudioEncCmdTable(table, &info, audioFormat, "-af", kSteadySoundFilter, {});
    else
        table.addAudioCopyOption(info, keepsHeadersApart(format));
    if (keepVideo_ && video)
        addVideo(table, info, format, encodesVideo);
    else
        table.addSingleOption("-vn");
    addOutFormatCmdTable(table, format);
    // One clock for all pieces that are joined. MP4 and its relatives take the frame rate for it.
    if (carriesRotation(format)) table.addPairOption("-video_track_timescale", "90000");
    table.addOutFileOption(target);
    return {};
}

bool AVTrimFFmpegRunner::mustEncodeVideo(JobInput& input, VideoFormatID format) const {
    const MediaInfo& info = input.info;
    // A wanted side of 32 or less counts as no wish, and a difference of up to 16 as the same
    // size. For a source of 1920x1088, a setting of 1920x1080 still allows a copy, while 1280x720
    // leads to encoding.
    const auto differs = [](int wanted, int source) {
        return wanted > 32 && std::abs(wanted - source) > 16;
    };
    const bool otherSize =
        setting_ && differs(setting_->width, info.width) && differs(setting_->height, info.height);
    // In a single file, a cut is copied when key frames are 1 s apart and encoded when they are 2
    // s apart, as the copy could begin that much too early. In a join a cut piece is encoded
    // either way, and an uncut one isn't for this reason.
    constexpr float kLongestCopiedGop = 1.1F;  // seconds; a copy begins at a key frame
    // What hides the surplus in a single file is lost when it is joined.
    const bool coarse = (joins_ || mediaInfo_GopSize(info) > kLongestCopiedGop) && input.needTrim();
    // A cut piece is encoded with 8 bits. A player wouldn't expect others beside it.
    const bool deep =
        cuts_ && info.pixelFormat != AV_PIX_FMT_YUV420P && info.pixelFormat != AV_PIX_FMT_YUVJ420P;
    // An uncut 10-bit input is encoded as soon as any input of the join is cut, to match the 8
    // bits of that piece. If none is cut, its depth is no hindrance to a copy.
    const bool foreign =
        (joins_ && (deep || info.hidesBeginning || needsOwnHeaders(info.videoCodecId))) ||
        (follows_ && !input.canFollowOthers());
    // "null" is FFmpeg's filter that changes nothing; any other answer means that the pictures
    // must be turned, which a copy can't do.
    return otherSize || coarse || foreign || !input.canBeginWithCopy() ||
           getRotationFilter(info, format) != "null" || needTranscodeVideo(info, format);
}

void AVTrimFFmpegRunner::addVideo(CmdTable& table, const MediaInfo& info, VideoFormatID format,
                                  bool encodes) {
    addClockCmdTable(table, format);
    if (encodes) {
        VideoEncSetting setting;
        setting.rcmode = kRateConstantQuality;
        setting.crf = 22;
        // The job's setting replaces the defaults as a whole, its rate control included.
        if (setting_) setting = *setting_;
        addVideoEncCmdTable(table, info, format, setting);
        table.addPairOption("-vf", getPictureFilters(info, format, setting));
        // An encoded piece has headers of its own, which the joined file would lose; dump_extra
        // repeats them in front of its key frames.
        const AVCodecID codec = get_videoconverter_codec_id(format);
        if (joins_ && (codec == AV_CODEC_ID_H264 || codec == AV_CODEC_ID_MPEG4))  // or HEVC
            table.addPairOption("-bsf:v", "dump_extra");
        // Copied sound begins at the cut, too, and not at the key frame before it.
        table.addPairOption("-copypriorss:a", "0");
    } else {
        // A source with a rotation gets here only if getRotationFilter() had nothing to turn. Its
        // pictures stay as they are stored, and the rotation is passed on as a mark for the
        // player.
        table.addVideoCopyOption(info, keepsHeadersApart(format));
        if (const char* repeater = getHeaderRepeater(info.videoCodecId); joins_ && repeater)
            table.addPairOption("-bsf:v", repeater);
        table.addOriention(VideoOrientation(info.rotation));
    }
}

}  // namespace duzevuzuve
