/*
 * Puts one sound and one film into one output file, copying each stream where it can and sending
 * it through a filter graph where it can't. mux() runs the steps in order: verifying plans the
 * lengths, preparing loops short sound into its own file, and getMuxCmd() writes the last command
 * line from what the clips then hold. addAudio() and addVideo() decide between copying and
 * filtering, and hand the decision on as a Stream, which the encode methods follow.
 */
#include "kestrom/jobs/merge/AVMuxFFmpegRunner.h"

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/convert/EncodeOptions.h"

namespace duzevuzuve {

// Sound that can be read but has nothing to play doesn't end the job, as getMuxCmd() puts silence
// in its place; a film without pictures does.
bool AVMuxTaskDescriptor::verifyInputs(FFmpegCommandLineRunner& runner) {
    if (audio && !audio->verifyAudioClip(runner, duration)) return false;
    if (!video) return true;
    return video->verify(runner) &&
           (video->valid(false) ||
            runner.reporter.fail(video->path + ": there is no film to show"));
}

bool AVMuxTaskDescriptor::prepareInputs(FFmpegCommandLineRunner& runner) {
    return !audio || audio->prepareAudioClip(runner, tmpDir, 0);
}

std::shared_ptr<CmdTable> AVMuxTaskDescriptor::getMuxCmd() {
    const bool hasAudio = audio && audio->valid(true), hasVideo = video && video->valid(false);
    const VideoFormatID format = parseVideoFmt(outFile);
    AudioFmtID audioFormat = getAudioFormat(format);
    // Without a film the ending may name a plain sound format.
    if (format == kVideoUnsupported && !hasVideo) audioFormat = parseAudioFmt(outFile, false);
    if (audioFormat == kAudioUnsupported) return nullptr;

    auto table = std::make_shared<CmdTable>();
    table->addSingleOption("ffmpeg");
    // This silence has no end of its own; the output's duration ends it.
    std::string graph = hasAudio ? "" : "aevalsrc=0[aOut]";
    Stream sound{"[aOut]", true}, pictures;
    if (hasAudio) {
        sound = addAudio(*table, graph, audioFormat);
        table->takeOnly(kDemuxAudio);
    }
    if (hasVideo) {
        // The sound, if any, is input 0, so hasAudio serves as the film's input number: 1 with
        // sound, 0 without.
        pictures = addVideo(*table, graph, hasAudio, format);
        table->takeOnly(kDemuxVideo);
    }
    if (!graph.empty()) table->addPairOption("-filter_complex", graph);

    addAudioEncodeCmd(*table, sound, audioFormat);
    if (hasVideo) addVideoEncodeCmd(*table, pictures, format);
    addOutFormatCmdTable(*table, format);
    table->addOutDur(duration);
    if (!metadata.empty()) table->addPairOption("-metadata", metadata);
    table->addOutFileOption(outFile);
    return table;
}

AVMuxTaskDescriptor::Stream AVMuxTaskDescriptor::addAudio(CmdTable& table, std::string& graph,
                                                          AudioFmtID format) {
    const MediaInfo& info = audio->getInfo();
    constexpr int64_t kUnheard = 500000;  // a sound that ends so little earlier isn't padded
    // Packets of MP3 need those before them, and few players take the high-efficiency kinds of AAC.
    const bool torn = audio->trimRange.getStartUs() > 0 && mediaInfo_ACodecIsMp3(info);
    const bool rare = info.audioCodecId == AV_CODEC_ID_AAC && mediaInfo_NeedTranscodeAudio(info);
    // Copying needs sound that no filter touches. For a result of 10 s, 9.6 s of sound can be
    // copied, while 9.4 s are decoded and padded.
    if (audio->getAudioFilterString() == "anull" && audio->playedSound() + kUnheard >= duration &&
        !torn && !rare && !needTranscodeAudio(info, format)) {
        audio->addInput(table);
        return {"0:a", false};
    }
    graph = "[0:a]" + audio->addAudioInput(table) +
            vformat2string(",apad=whole_dur=%.3f[aOut]", double(duration) / 1e6);
    return {"[aOut]", true};
}

AVMuxTaskDescriptor::Stream AVMuxTaskDescriptor::addVideo(CmdTable& table, std::string& graph,
                                                          int input, VideoFormatID format) {
    // Keeps the tool from turning the pictures by itself: the turn is tested for below, and a
    // copied stream is tagged with it.
    table.addSingleOption("-noautorotate");
    video->addInput(table);
    const MediaInfo& info = video->getInfo();
    std::string filters = video->getVideoFilterString();
    const std::string label = std::to_string(input) + ":v";
    // A copied film can't start between key frames, so a cut at its start means encoding.
    if (filters.empty() && video->trimRange.getStartUs() <= 0 &&
        getRotationFilter(info, format) == "null" && !needTranscodeVideo(info, format))
        return {label, false};
    appendFilterString(filters, ",", getPictureFilters(playedVideo(), format, getVideoSetting()));
    appendFilterString(graph, ";", "[" + label + "]" + filters + "[vOut]");
    return {"[vOut]", true};
}

// Faster pictures are more a second.
MediaInfo AVMuxTaskDescriptor::playedVideo() const {
    // A copy, so the clip keeps the file's rate: 30 a second at speed 2 count as 60 here. A curve
    // has no single factor, so the rate is marked unsteady.
    MediaInfo info = video->getInfo();
    if (video->varSpeedCurve.empty())
        info.frameRate *= video->speed;
    else
        info.steadyRate = false;
    return info;
}

VideoEncSetting AVMuxTaskDescriptor::getVideoSetting() const {
    VideoEncSetting setting = videoSetting;
    if (video->fps > 0) setting.framerate = video->fps;
    return setting;
}

void AVMuxTaskDescriptor::addAudioEncodeCmd(CmdTable& table, const Stream& stream,
                                            AudioFmtID format) {
    table.addPairOption("-map", stream.label);
    // Unfiltered sound comes from addAudio() alone, so there is a clip here.
    if (!stream.filtered)
        return table.addAudioCopyOption(audio->getInfo(),
                                        keepsHeadersApart(parseVideoFmt(outFile)));
    AudioOutputPropCtrl output;
    if (audio) output.update(audio->getInfo());
    AudioEncSetting setting;
    setting.samplerate = int(output.sampleRate);
    setting.channels = int(output.channels);
    setting.bitrate = output.getBitRate();
    addAudioCodecCmdTable(table, nullptr, format, setting);
}

void AVMuxTaskDescriptor::addVideoEncodeCmd(CmdTable& table, const Stream& stream,
                                            VideoFormatID format) {
    table.addPairOption("-map", stream.label);
    if (stream.filtered) {
        addClockCmdTable(table, format);
        addVideoEncCmdTable(table, playedVideo(), format, getVideoSetting());
    } else {
        table.addVideoCopyOption(video->getInfo(), keepsHeadersApart(format));
        table.addOriention(VideoOrientation(video->getInfo().rotation));
    }
}

AVMuxFFmpegRunner::AVMuxFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                     std::shared_ptr<AVMuxTaskDescriptor> desc)
    : FFmpegCommandLineRunner(std::move(reporter)), desc_(std::move(desc)) {}

AVMuxFFmpegRunner::~AVMuxFFmpegRunner() {
    // The thread runs a virtual method and uses desc_, so it is let go before this part of the
    // object is gone.
    releaseHandleThread();
}

void AVMuxFFmpegRunner::threadLoopInternal() {
    resetTaskDur();
    const bool done = mux();
    clearFileCache();
    if (done) reporter.complete();
}

bool AVMuxFFmpegRunner::mux() {
    if (!desc_) return reporter.fail("input invalid");
    if (!desc_->verifyInputs(*this)) return false;
    // Planned before the first command line runs: 2 s of sound looped to fill a 10 s result at
    // speed 1 make 2 + 10 + 10 = 22 s in all.
    addTaskDur(desc_->duration);
    if (!desc_->prepareInputs(*this)) return false;
    const auto table = desc_->getMuxCmd();
    if (!table) return reporter.failFormat(desc_->outFile);
    return runCmdTable(table, desc_->duration);
}

}  // namespace duzevuzuve
