/*
 * Mixes the blocks of a track's sources into one and remembers the outcome until the timeline
 * moves on. Sources are fetched by id, filled, submitted and then checked together: the track is
 * mixed only if none of them is missing. Sources that are ready keep their blocks over failed
 * cycles, so only the others need new sound. resetMixingSources() starts the next block.
 */
#include "kestrom/timeline/AudioTrackMixer.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/Assert.h"
#include "kestrom/core/AudioDataAVFrameEncapsulator.h"
#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

AVFramePtr createSilence(const AVSampleAttributes& format, int samples) {
    AVFramePtr frame = newAVFrame();
    avframe_get_audio_buffer(frame.get(), format, samples);
    av_samples_set_silence(frame->extended_data, 0, samples, format.channels,
                           AVSampleFormat(format.format));
    return frame;
}

void mixFrames(FFmpegAudioMixer& mixer, const AVSampleAttributes& format,
               const std::vector<AVFrame*>& frames, AVFrame* silence, AVFrame* sum) {
    av_frame_unref(sum);
    if (frames.size() == 1) {
        // A single frame needs no graph. The sum then shares the frame's buffer instead of having
        // its own.
        av_frame_ref(sum, frames.front());
        return;
    }
    // After three frames at once the graph keeps three inputs, so with two frames the third input
    // gets silence. Each input needs a frame, or the graph would wait for it and give out no sum.
    if (int(frames.size()) > mixer.inputCount())
        mixer.configure(std::vector(frames.size(), format));
    for (int i = 0; i < mixer.inputCount(); ++i)
        mixer.pushAudio(i, i < int(frames.size()) ? frames[i] : silence);
    const bool received = mixer.recv(sum);
    KESTROM_ASSERT(received);
}

AudioTrackMixer::AudioTrackMixer(const AVSampleAttributes& format, int samples)
    : format_(format),
      samples_(samples),
      mixer_(format.getAudioFormatString()),
      silence_(createSilence(format, samples)) {}

std::shared_ptr<SourceAudioRenderTarget> AudioTrackMixer::getAudioSource(uint32_t id) {
    auto& source = sources_[id];
    if (!source) source = std::make_shared<SourceAudioRenderTarget>(format_, samples_);
    return source;
}

void AudioTrackMixer::submitToMixer(std::shared_ptr<SourceAudioRenderTarget> source) {
    if (std::find(submitted_.begin(), submitted_.end(), source) == submitted_.end())
        submitted_.push_back(std::move(source));
}

MixerStatus AudioTrackMixer::mixSources() {
    // Checking the sources empties the submitted list, so a second check in the same cycle would
    // find no source and wrongly settle for no sound. Later calls get the stored status instead.
    if (triedThisCycle_ || !wantsInput()) return status_;
    triedThisCycle_ = true;
    status_ = checkSources();
    return status_;
}

MixerStatus AudioTrackMixer::checkSources() {
    const auto sources = std::exchange(submitted_, {});
    MixerStatus worst = MixerStatus::kMixed;
    for (const auto& source : sources) {
        if (source->availRenderStatus()) continue;
        // Out of step outranks not ready, whichever source comes first.
        if (source->status != MediaRenderStatus::kNotReady)
            worst = MixerStatus::kOutOfStep;
        else if (worst == MixerStatus::kMixed)
            worst = MixerStatus::kNotReady;
        // Only sources that failed the check are set back; the ready ones keep their sound for the
        // next try.
        source->status = MediaRenderStatus::kNotReady;
    }
    if (worst != MixerStatus::kMixed) return worst;

    std::vector<AVFrame*> ready;
    for (const auto& source : sources)
        if (source->status == MediaRenderStatus::kRendered) ready.push_back(source->getFrame());
    // All sources are settled but none has sound, so the track is done with this block and asks
    // for no more input.
    if (ready.empty()) return MixerStatus::kNothing;
    mixFrames(mixer_, format_, ready, silence_.get(), mixed_.get());
    return MixerStatus::kMixed;
}

void AudioTrackMixer::resetMixingSources() {
    // The sources themselves stay in the map, so that their buffers are used again.
    for (const auto& [id, source] : sources_) source->status = MediaRenderStatus::kNotReady;
    submitted_.clear();
    status_ = MixerStatus::kNotReady;
    triedThisCycle_ = false;
}

}  // namespace duzevuzuve
