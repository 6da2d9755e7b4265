#include "kestrom/jobs/merge/AVMuxFFmpegRunner.h"

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/EncSettingFromMedia.h"
#include "kestrom/jobs/convert/EncodeOptions.h"

namespace duzevuzuve {

std::string AVMuxTaskDescriptor::getMuxCmd(CmdTable& table) {
    const VideoFormatID format = parseVideoFmt(outFile);
    if (format == kVideoUnsupported) return "output format is not supported";
    const bool hasAudio = audio && audio->valid(true), hasVideo = video && video->valid(false);
    std::string graph = hasAudio ? "" : "aevalsrc=0[aOut]";
    Stream sound{"[aOut]", true}, pictures;
    table.addSingleOption("ffmpeg");
    if (hasAudio) sound = addAudio(table, graph);
    if (hasVideo) pictures = addVideo(table, graph, hasAudio, format);
    if (!graph.empty()) table.addPairOption("-filter_complex", graph);

    if (hasAudio) {
        mapAudio(table, sound, format);
    } else {
        table.addPairOption("-map", sound.label);
        table.addAudioFormatOption(44100, 2);
        table.addPairOption("-acodec", "aac");
    }
    if (hasVideo) mapVideo(table, pictures, format);
    table.addOutDur(duration);
    if (!metadata.empty()) table.addPairOption("-metadata", metadata);
    table.addOutFileOption(outFile);
    return {};
}

AVMuxTaskDescriptor::Stream AVMuxTaskDescriptor::addAudio(CmdTable& table, std::string& graph) {
    audio->addInput(table);
    const std::string filters = audio->getAudioFilterString();
    constexpr int64_t kUnheard = 500000;  // a sound that ends so little earlier isn't padded
    if (filters == "anull" && audio->trimDur() + kUnheard >= duration) return {"0:a", false};
    graph = std::string("[0:a]") + kSteadySoundFilter + "," + filters +
            vformat2string(",apad=whole_dur=%.3f[aOut]", double(duration) / 1e6);
    return {"[aOut]", true};
}

AVMuxTaskDescriptor::Stream AVMuxTaskDescriptor::addVideo(CmdTable& table, std::string& graph,
                                                          int input, VideoFormatID format) {
    const MediaInfo& info = video->getInfo();
    if (mediaInfo_ContainerIsRawH264(info) && video->fps > 0)
        table.addPairOption("-r", std::to_string(video->fps));
    table.addSingleOption("-noautorotate");
    video->addInput(table);
    std::string filters = video->getVideoFilterString();
    if (const std::string rotation = getRotationFilter(info, format); rotation != "null")
        appendFilterString(filters, ",", rotation);
    const std::string label = std::to_string(input) + ":v";
    if (filters.empty()) return {label, false};
    appendFilterString(graph, ";", "[" + label + "]" + filters + "[vOut]");
    return {"[vOut]", true};
}

void AVMuxTaskDescriptor::mapAudio(CmdTable& table, const Stream& stream, VideoFormatID format) {
    const MediaInfo& info = audio->getInfo();
    table.addPairOption("-map", stream.label);
    if (!stream.filtered && !mediaInfo_NeedTranscodeAudio(info))
        return table.addAudioCopyOption(info, keepsHeadersApart(format));
    AudioOutputPropCtrl output;
    output.update(info);
    table.addAudioFormatOption(int(output.sampleRate), int(output.channels));
    table.addCodecBitrateOption(output.getBitRate(), true);
}

void AVMuxTaskDescriptor::mapVideo(CmdTable& table, const Stream& stream, VideoFormatID format) {
    const MediaInfo& info = video->getInfo();
    table.addPairOption("-map", stream.label);
    if (!stream.filtered && video->trimRange.getStartUs() <= 0 &&
        !needTranscodeVideo(info, format)) {
        table.addPairOption("-vcodec", "copy");
        table.addOriention(VideoOrientation(info.rotation));
        return;
    }
    VideoEncSetting setting = videoSetting;
    if (video->fps > 0) setting.framerate = video->fps;
    addVideoEncCmdTable(table, info, format, setting);
}

void AVMuxFFmpegRunner::threadLoopInternal() {
    resetTaskDur();
    const bool done = mux();
    clearFileCache();
    if (done) reporter.complete();
}

bool AVMuxFFmpegRunner::mux() {
    if (!desc_) return reporter.fail("input invalid");
    for (const auto& clip : {desc_->audio, desc_->video})
        if (clip && !clip->getInfo().valid) return reporter.fail(clip->path + " can't be read");
    if (desc_->audio) desc_->audio->planAudioClip(*this, desc_->duration);
    addTaskDur(desc_->duration);
    if (desc_->audio && !desc_->audio->prepareAudioClip(*this, desc_->tmpDir, 0)) return false;
    const auto table = std::make_shared<CmdTable>();
    if (const std::string error = desc_->getMuxCmd(*table); !error.empty())
        return reporter.fail(error);
    return runCmdTable(table, desc_->duration);
}

}  // namespace duzevuzuve
