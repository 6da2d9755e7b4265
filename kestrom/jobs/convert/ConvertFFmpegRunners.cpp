#include "kestrom/jobs/convert/ConvertFFmpegRunners.h"

#include <algorithm>

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/FrameEncoder.h"
#include "kestrom/jobs/convert/EncodeOptions.h"
#include "kestrom/media/filter/FilterDescriptions.h"

namespace duzevuzuve {
namespace {

double jobSpeed(double speed) {
    return std::clamp(speed, 0.25, 4.0);
}

// The program's name and the input. Pictures come as they are stored.
// A new speed changes the time that an output's options count: the input is cut by its own.
void begin(CmdTable& table, JobInput& input, bool changesSpeed = false) {
    table.addSingleOption("ffmpeg");
    if (mediaInfo_VideoValid(input.info)) table.addSingleOption("-noautorotate");
    table.addInputOption(input, !changesSpeed, changesSpeed, false);
}

void addAudio(CmdTable& table, const MediaInfo& source, AudioFmtID format, AudioEncSetting setting,
              const std::string& voice = {}) {
    std::string filters = kSteadySoundFilter;
    if (!voice.empty()) appendFilterString(filters, ",", voice);
    checkAudioEncSettingFromMediaInfo(setting, source, false);
    addAudioEncCmdTable(table, &source, format, "-af", filters, setting);
}

// The options of the encoder and the container.
void addVideo(CmdTable& table, const MediaInfo& source, VideoFormatID format,
              const VideoEncSetting& setting, const std::string& filters) {
    addVideoEncCmdTable(table, source, format, setting);
    table.addPairOption("-vf", filters);
    addOutFormatCmdTable(table, format);
}

bool canHold(const std::string& outFile, int codec) {
    const AVOutputFormat* format = av_guess_format(nullptr, outFile.c_str(), nullptr);
    return avformat_query_codec(format, AVCodecID(codec), FF_COMPLIANCE_EXPERIMENTAL) != 0;
}

bool tsToMp4(JobDesc& desc, CmdTable& table, JobReporter& reporter) {
    JobInput& input = desc.inputs[0];
    const bool audio = mediaInfo_ContainAudio(input.info), video = mediaInfo_VideoValid(input.info);
    if (!audio && !video)
        return reporter.failInput("input has no av streams", input.path,
                                  "it has no pictures and no sound");
    if (!av_guess_format(nullptr, desc.outFile.c_str(), nullptr))
        return reporter.failFormat(desc.outFile);
    table.addSingleOption("ffmpeg");
    table.addInputOption(input, true, false);
    const int codec = input.info.audioCodecId;
    const bool alike = input.info.pieces.empty() || !needsOwnHeaders(codec);
    const bool audioFits = alike && canHold(desc.outFile, codec);  // not a disc's plain samples
    // From within a transport stream, the tool copies no picture before the next key frame.
    const bool begins = input.trim.getStartUs() <= 0 ||
                        (mediaInfo_SeekIsValid(input.info) && input.canBeginWithCopy());
    const bool videoFits = !mediaInfo_GoesOnAtJoints(input.info) && begins;
    if ((audio && !audioFits) || (video && !videoFits)) {
        input.probed = false;
        input.checkInput();
    }
    if (audio && audioFits)
        table.addAudioCopyOption(input.info);
    else if (audio)
        addAudio(table, input.info, kAudioM4a, {});
    const bool cover = input.info.attachedPicture;
    if (cover && !canHold(desc.outFile, input.info.videoCodecId)) {
        table.addSingleOption("-vn");
    } else if (video && !videoFits) {
        addClockCmdTable(table, kVideoMp4);
        addVideo(table, input.info, kVideoMp4, plainVideoEncSetting(),
                 getPictureFilters(input.info, kVideoMp4, plainVideoEncSetting()));
        table.addPairOption("-copypriorss:a", "0");  // the sound begins with the pictures
    } else if (cover || video) {
        table.addPairOption("-vcodec", "copy");
    }
    table.addOutFileOption(desc.outFile);
    return true;
}

bool convertAudio(const AudioCvtDesc& desc, JobInput& input, AudioFmtID format,
                  const std::string& filters, CmdTable& table, JobReporter& reporter) {
    if (!mediaInfo_AudioValid(input.info))
        return reporter.failInput("input has no audio stream", input.path, "it has no sound");
    if (format == kAudioUnsupported) return reporter.failFormat(desc.outFile);
    begin(table, input, !filters.empty());
    addAudio(table, input.info, format, desc.asetting, filters);
    table.addSingleOption("-vn");
    table.addOutFileOption(desc.outFile);
    return true;
}

bool compress(CompressDesc& desc, CmdTable& table, JobReporter& reporter) {
    JobInput& input = desc.inputs[0];
    if (!mediaInfo_VideoValid(input.info))
        return reporter.failInput("input has no video stream", input.path, "it has no pictures");
    if (const std::string error = input.findMissingDecoder(); !error.empty())
        return reporter.fail(error);
    const VideoFormatID format = parseVideoFmt(desc.outFile);
    if (format == kVideoUnsupported) return reporter.failFormat(desc.outFile);
    begin(table, input);
    addClockCmdTable(table, format);
    if (mediaInfo_AudioValid(input.info))
        addAudio(table, input.info, getAudioFormat(format), desc.asetting);
    else
        table.addSingleOption("-an");
    addVideo(table, input.info, format, desc.vsetting,
             getPictureFilters(input.info, format, desc.vsetting));
    table.addOutFileOption(desc.outFile);
    return true;
}

bool changeSpeed(MultiSpeedDesc& desc, CmdTable& table, JobReporter& reporter) {
    JobInput& input = desc.inputs[0];
    if (!mediaInfo_AudioValid(input.info) || !mediaInfo_VideoValid(input.info))
        return reporter.failInput("input has no av stream", input.path,
                                  "it lacks pictures or sound");
    const VideoFormatID format = parseVideoFmt(desc.outFile);
    if (format == kVideoUnsupported) return reporter.failFormat(desc.outFile);
    const double speed = jobSpeed(desc.speed);
    VoiceChangerParameter voice;
    voice.setSpeed(speed);
    begin(table, input, true);
    addClockCmdTable(table, format);
    addAudio(table, input.info, getAudioFormat(format), desc.asetting,
             voice.getFFmpegVoiceFilterString(input.info.sampleRate));
    MediaInfo played = input.info;
    played.frameRate *= float(speed);
    addVideo(table, played, format, desc.vsetting,
             vformat2string("setpts=%.5f*PTS,", 1 / speed) +
                 getPictureFilters(played, format, desc.vsetting));
    table.addOutFileOption(desc.outFile);
    return true;
}

bool makeGif(CompressDesc& desc, CmdTable& table, JobReporter& reporter) {
    JobInput& input = desc.inputs[0];
    if (!mediaInfo_VideoValid(input.info))
        return reporter.failInput("input has no video stream", input.path, "it has no pictures");
    VideoEncSetting setting = desc.vsetting;
    checkVideoEncSizeFPSFromMediaInfo(setting, input.info, 8);
    const auto orientation = VideoOrientation(input.info.rotation);
    if (isQuarterTurned(orientation)) std::swap(setting.width, setting.height);
    begin(table, input);
    table.addPairOption("-vf", getFFmpegImageFpsDesc(nullptr, setting.framerate) + "," +
                                   getFFmpegImageRotateDesc(nullptr, orientation));
    table.addVideoFormatOption(setting.width, setting.height, setting.framerate, AV_PIX_FMT_NONE);
    table.addPairOption("-f", "gif");
    // In hundredths of a second. Else the last picture stands as long as the one before.
    table.addPairOption("-final_delay", std::to_string(100 / setting.framerate));
    table.addSingleOption("-an");
    table.addOutFileOption(desc.outFile);
    return true;
}

}  // namespace

TsToMp4FFmpegRunner::TsToMp4FFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                         std::shared_ptr<JobDesc> desc)
    : OneInputFFmpegRunner(std::move(reporter), std::move(desc), tsToMp4, 1, true) {}

AudioConvertFFmpegRunner::AudioConvertFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                                   std::shared_ptr<AudioCvtDesc> desc)
    : OneInputFFmpegRunner(
          std::move(reporter), desc,
          [audio = desc.get()](JobDesc& job, CmdTable& table, JobReporter& reporter) {
              const AudioFmtID format = parseAudioFmt(job.outFile, audio->asetting.amrwb);
              return convertAudio(*audio, job.inputs[0], format, {}, table, reporter);
          }) {}

AVCompressFFmpegRunner::AVCompressFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                               std::shared_ptr<CompressDesc> desc)
    : OneInputFFmpegRunner(std::move(reporter), desc,
                           [film = desc.get()](JobDesc&, CmdTable& table, JobReporter& reporter) {
                               return compress(*film, table, reporter);
                           }) {}

AVMultiSpeedFFmpegRunner::AVMultiSpeedFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                                   std::shared_ptr<MultiSpeedDesc> desc)
    : OneInputFFmpegRunner(
          std::move(reporter), desc,
          [film = desc.get()](JobDesc&, CmdTable& table, JobReporter& reporter) {
              return changeSpeed(*film, table, reporter);
          },
          desc ? jobSpeed(desc->speed) : 1) {}

VoiceChangerParameter ToneCvtDesc::getVoiceChangerParameter() const {
    return mode == 1 ? VoiceChangerParameter(jobSpeed(speed), 1, 1)
                     : VoiceChangerParameter(pitch, tempo, rate);
}

AudioToneConvertFFmpegRunner::AudioToneConvertFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                                           std::shared_ptr<ToneCvtDesc> desc)
    : OneInputFFmpegRunner(
          std::move(reporter), desc,
          [tone = desc.get()](JobDesc& job, CmdTable& table, JobReporter& reporter) {
              JobInput& input = job.inputs[0];
              const std::string voice = tone->getVoiceChangerParameter().getFFmpegVoiceFilterString(
                  input.info.sampleRate);
              return convertAudio(*tone, input, parseAudioFmt(job.outFile, false), voice, table,
                                  reporter);
          },
          desc ? desc->getVoiceChangerParameter().tempo() * desc->getVoiceChangerParameter().rate()
               : 1) {}

GifGenerateFFmpegRunner::GifGenerateFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                                 std::shared_ptr<CompressDesc> desc)
    : OneInputFFmpegRunner(std::move(reporter), desc,
                           [film = desc.get()](JobDesc&, CmdTable& table, JobReporter& reporter) {
                               return makeGif(*film, table, reporter);
                           }) {}

}  // namespace duzevuzuve
