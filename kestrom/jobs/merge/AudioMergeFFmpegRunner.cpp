/*
 * Mixes tracks of clips into one sound file through an FFmpeg filter graph. merge() checks the
 * clips and plans the lengths, has short ones looped into files where asked, and then lets
 * getMergeCmd() build the graph. There addTracks() gives each playable clip a labelled chain,
 * mixes the clips of a track and then the tracks, and getMergeCmd() adds loudness and padding.
 * Output settings left below 1 are filled from what the clips' sound is like.
 */
#include "kestrom/jobs/merge/AudioMergeFFmpegRunner.h"

#include "kestrom/core/StringUtils.h"
#include "kestrom/jobs/convert/EncodeOptions.h"

namespace duzevuzuve {
namespace {

// Mixes several sounds into one, and returns its label.
std::string mix(const std::string& labels, int count, const std::string& mixed,
                std::string& graph) {
    // One label needs no mixing, and no label stays an empty text; several, such as
    // "[aO_0][aO_1]", end in one. normal=0 keeps the inputs at their own volume, where amix would
    // scale them down by default.
    if (count < 2) return labels;
    graph += labels + vformat2string("amix=inputs=%d:normal=0", count) + mixed + ";";
    return mixed;
}

}  // namespace

bool AudioMergeTaskDescriptor::verifyInputs(FFmpegCommandLineRunner& runner) {
    for (auto& track : tracks)
        for (AVClipItem& clip : track)
            if (!clip.verifyAudioClip(runner, duration)) return false;
    return true;
}

bool AudioMergeTaskDescriptor::prepareInputs(FFmpegCommandLineRunner& runner) {
    // Counted over all tracks, so no two clips share a number for their temporary files.
    int index = 0;
    for (auto& track : tracks)
        for (AVClipItem& clip : track)
            if (!clip.prepareAudioClip(runner, tmpDir, index++)) return false;
    return true;
}

// Adds the clips as inputs; returns the graph up to the label of the whole sound, or an empty text.
std::string AudioMergeTaskDescriptor::addTracks(CmdTable& table, AudioOutputPropCtrl& format) {
    std::string graph, sounds;
    int inputs = 0, soundCount = 0;
    for (size_t t = 0; t < tracks.size(); ++t) {
        std::string labels;
        const int before = inputs;
        for (AVClipItem& clip : tracks[t]) {
            // Skipped before the count goes up, so the number stays that of the input FFmpeg sees.
            if (!clip.valid(true)) continue;
            format.update(clip.getInfo());
            const std::string label = vformat2string("[aO_%d]", inputs);
            graph += vformat2string("[%d:a]", inputs) + clip.addAudioInput(table) + label + ";";
            labels += label;
            ++inputs;
        }
        sounds += mix(labels, inputs - before, vformat2string("[mix_%d]", int(t)), graph);
        soundCount += inputs > before;
    }
    // With two clips in the first track and one in the second, this mixes "[mix_0][aO_2]" into
    // "[mix]". An empty track adds neither a label nor to the count.
    const std::string whole = mix(sounds, soundCount, "[mix]", graph);
    return graph + whole;
}

std::shared_ptr<CmdTable> AudioMergeTaskDescriptor::getMergeCmd() {
    const AudioFmtID output = parseAudioFmt(outFile, audioSetting.amrwb);
    if (output == kAudioUnsupported) return nullptr;
    auto table = std::make_shared<CmdTable>();
    table->addSingleOption("ffmpeg");
    AudioOutputPropCtrl format;
    std::string graph = addTracks(*table, format);
    if (graph.empty()) {
        graph = "aevalsrc=0";
    } else {
        if (audioSetting.agctype == "loudnorm") graph += "loudnorm=I=-14:tp=-2[norm];[norm]";
        if (audioSetting.agctype == "alimiter") graph += "alimiter=attack=5[norm];[norm]";
        // The graph ends in an open label, which needs a filter to go to even when nothing is
        // padded.
        graph += "anull";
        if (duration >= 46000)
            graph += vformat2string(",apad=whole_dur=%.3f", double(duration) / 1e6);
    }

    // Has to follow addTracks(), which shows format the clips.
    if (audioSetting.samplerate < 1) audioSetting.samplerate = int(format.sampleRate);
    if (audioSetting.channels < 1) audioSetting.channels = int(format.channels);
    if (audioSetting.bitrate < 1) audioSetting.bitrate = format.getBitRate();
    addAudioEncCmdTable(*table, nullptr, output, "-filter_complex", graph, audioSetting);
    table->addOutDur(duration);
    table->addSingleOption("-vn");
    table->addOutFileOption(outFile);
    return table;
}

AudioMergeFFmpegRunner::AudioMergeFFmpegRunner(std::shared_ptr<EventReporter> reporter,
                                               std::shared_ptr<AudioMergeTaskDescriptor> desc)
    : FFmpegCommandLineRunner(std::move(reporter)), desc_(std::move(desc)) {}

AudioMergeFFmpegRunner::~AudioMergeFFmpegRunner() {
    releaseHandleThread();
}

void AudioMergeFFmpegRunner::threadLoopInternal() {
    resetTaskDur();
    const bool done = merge();
    clearFileCache();
    if (done) reporter.complete();
}

bool AudioMergeFFmpegRunner::merge() {
    if (!desc_) return reporter.fail("input invalid");
    if (!desc_->verifyInputs(*this)) return false;
    addTaskDur(desc_->duration);
    if (!desc_->prepareInputs(*this)) return false;
    const auto table = desc_->getMergeCmd();
    if (!table) return reporter.failFormat(desc_->outFile);
    return runCmdTable(table, desc_->duration);
}

}  // namespace duzevuzuve
