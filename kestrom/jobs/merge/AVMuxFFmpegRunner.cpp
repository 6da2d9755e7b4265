#include "kestrom/jobs/merge/AVMuxFFmpegRunner.h"

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/convert/EncodeOptions.h"

namespace duzevuzuve {

std::string AVMuxTaskDescriptor::getMuxCmd(CmdTable& table) {
    const VideoFormatID format = parseVideoFmt(outFile);
    if (format == kVideoUnsupported) return "output format is not supported";
    const bool hasAudio = audio && audio->valid(true), hasVideo = video && video->valid(false);
    std::string graph, audioLabel = "[aOut]", videoLabel, videoFilters;
    table.addSingleOption("ffmpeg");

    if (hasAudio) {
        audio->addInput(table);
        const std::string filters = audio->getAudioFilterString();
        constexpr int64_t kUnheard = 500000;  // a sound that ends so little earlier isn't padded
        if (filters == "anull" && audio->trimDur() + kUnheard >= duration)
            audioLabel = "0:a";
        else
            graph = "[0:a]" + filters +
                    vformat2string(",apad=whole_dur=%.3f[aOut]", double(duration) / 1e6);
    } else {
        graph = "aevalsrc=0[aOut]";
    }

    if (hasVideo) {
        const MediaInfo& info = video->getInfo();
        if (mediaInfo_ContainerIsRawH264(info) && video->fps > 0)
            table.addPairOption("-r", std::to_string(video->fps));
        table.addSingleOption("-noautorotate");
        video->addInput(table);
        videoFilters = video->getVideoFilterString();
        if (const std::string rotation = getRotationFilter(info, format); rotation != "null")
            appendFilterString(videoFilters, ",", rotation);
        videoLabel = hasAudio ? "1:v" : "0:v";
        if (!videoFilters.empty()) {
            appendFilterString(graph, ";", "[" + videoLabel + "]" + videoFilters + "[vOut]");
            videoLabel = "[vOut]";
        }
    }

    if (!graph.empty()) table.addPairOption("-filter_complex", graph);
    table.addPairOption("-map", audioLabel);
    if (!hasAudio) {
        table.addAudioFormatOption(44100, 2);
        table.addPairOption("-acodec", "aac");
    } else if (audioLabel == "[aOut]" || mediaInfo_NeedTranscodeAudio(audio->getInfo())) {
        AudioOutputPropCtrl sound;
        sound.update(audio->getInfo());
        table.addAudioFormatOption(int(sound.sampleRate), int(sound.channels));
        table.addCodecBitrateOption(sound.getBitRate(), true);
    } else {
        table.addAudioCopyOption(audio->getInfo());
    }
    if (hasVideo) {
        const MediaInfo& info = video->getInfo();
        table.addPairOption("-map", videoLabel);
        if (video->trimRange.getStartUs() <= 0 && videoFilters.empty() &&
            !needTranscodeVideo(info, format)) {
            table.addPairOption("-vcodec", "copy");
            table.addOriention(VideoOrientation(info.rotation));
        } else {
            VideoEncSetting setting = videoSetting;
            if (video->fps > 0) setting.framerate = video->fps;
            addVideoEncCmdTable(table, info, format, setting);
        }
    }
    table.addOutDur(duration);
    if (!metadata.empty()) table.addPairOption("-metadata", metadata);
    table.addOutFileOption(outFile);
    return {};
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
    if (desc_->audio) desc_->audio->planAudioClip(*this);
    addTaskDur(desc_->duration);
    if (desc_->audio && !desc_->audio->prepareAudioClip(*this, desc_->tmpDir, 0)) return false;
    const auto table = std::make_shared<CmdTable>();
    if (const std::string error = desc_->getMuxCmd(*table); !error.empty())
        return reporter.fail(error);
    return runCmdTable(table, desc_->duration);
}

}  // namespace duzevuzuve
