/*
 * Sums the blocks of all tracks and runs the sum through a filter that keeps the level and
 * converts the format. In a cycle, tracks are fetched, filled and submitted, then mixSources()
 * mixes them, pushes the sum and takes out what the filter has ready. The filter may hold sound
 * back, so the input and output points move separately. The input point moves only when every
 * track is settled; until then, finished tracks keep their blocks.
 */
#include "kestrom/timeline/AudioSourceMixer.h"

#include <algorithm>
#include <utility>

#include "kestrom/core/Assert.h"

namespace duzevuzuve {

AudioSourceMixer::AudioSourceMixer(const AVSampleAttributes& mixFormat,
                                   const AVSampleAttributes& outputFormat)
    : mixFormat_(mixFormat), outputFormat_(outputFormat), mixer_(mixFormat.getAudioFormatString()) {
    setAudioStep(samples_, AGCType::kLimiter);
}

// The new filter starts empty, so sound held in the old one is gone. Track mixers made earlier
// keep their old block size, so a new size needs a reset() before the next cycle.
void AudioSourceMixer::setAudioStep(int samples, AGCType type) {
    samples_ = samples;
    const std::string gain =
        type == AGCType::kLoudness ? "loudnorm=I=-14:tp=-2," : "alimiter=attack=5,";
    postFilter_ =
        std::make_unique<FFmpegStreamFilter>(gain + outputFormat_.getAudioFormatString(), false);
    postFilter_->setOutputFrameSize(unsigned(samples));
    mixSilence_ = createSilence(mixFormat_, samples);
}

AudioCommRenderEnv AudioSourceMixer::getBlock(EventReporter* reporter, StreamingStates* states) {
    return {inputPoint_, reporter, states, mixFormat_, getOneMixDuration(), this};
}

int64_t AudioSourceMixer::getOneMixDuration() const {
    // Rounded down: 1000 samples at 48000 Hz give 20833 us. Adding this up over 48 blocks would
    // give 999984 us instead of a full second, so positions are counted in samples.
    return int64_t(samples_) * 1000000 / mixFormat_.sampleRate;
}

void AudioSourceMixer::reset(const PlayPeriod& period) {
    inputPoint_.startNewPlayPoint(period);
    outputPoint_.startNewPlayPoint(period);
    mixer_.close();
    postFilter_->close();
    tracks_.clear();
    submitted_.clear();
    inputEnded_ = outputEnded_ = false;
    firstWanted_ = 0;
}

// What the filter holds back of the old sound leaves it with a block that is mixed only for that.
void AudioSourceMixer::rewind(const PlayPoint& newest, int blocks) {
    // The samples that went into the filter and haven't come out yet.
    int64_t held = inputPoint_.samplePos - outputPoint_.samplePos;
    if (std::exchange(inputEnded_, false)) {
        // A filter that was told of the end is started afresh, and then it holds nothing.
        postFilter_->close();
        held = 0;
    }
    outputEnded_ = false;
    firstWanted_ = newest.samplePos - int64_t(blocks) * samples_;
    // With blocks of 1000, newest at 10000 and 3 blocks back, the first wanted sample is 7000 and
    // mixing restarts at 6000. If 1000 samples are held, the output restarts at 5000, and the
    // blocks ending at 6000 and 7000 are dropped.
    advance(inputPoint_, firstWanted_ - samples_ - inputPoint_.samplePos);
    advance(outputPoint_, inputPoint_.samplePos - held - outputPoint_.samplePos);
    submitted_.clear();
    for (const auto& [id, track] : tracks_) track->resetMixingSources();
}

std::shared_ptr<AudioTrackMixer> AudioSourceMixer::getAudioTrack(uint32_t id) {
    auto& track = tracks_[id];
    if (!track) track = std::make_shared<AudioTrackMixer>(mixFormat_, samples_);
    track->beginCycle();
    return track;
}

void AudioSourceMixer::submitToMixer(std::shared_ptr<AudioTrackMixer> track) {
    // A track submitted twice would be summed twice.
    if (std::find(submitted_.begin(), submitted_.end(), track) == submitted_.end())
        submitted_.push_back(std::move(track));
}

void AudioSourceMixer::setEofInput() {
    if (inputEnded_) return;
    inputEnded_ = true;
    // A null frame tells the filter that the input is over, so that it gives out what it still
    // holds. The check above keeps this to one time.
    postFilter_->push(nullptr);
    av_log(nullptr, AV_LOG_INFO, "AudioSourceMixer setEofInput\n");
}

bool AudioSourceMixer::reopenInput() {
    // Only a filter that has been drained to its end may be closed here; earlier, the tail of the
    // old sound would be lost.
    if (inputEnded_ && outputEnded_) {
        postFilter_->close();
        inputEnded_ = outputEnded_ = false;
    }
    return !inputEnded_;
}

MixerStatus AudioSourceMixer::mixSources(PlayPoint& out) {
    const auto tracks = std::exchange(submitted_, {});
    if (!inputEnded_) {
        const MixerStatus status = mixTracks(tracks);
        // The input point hasn't moved yet, so the next cycle renders the same block again.
        if (status != MixerStatus::kMixed) return status;
        mixed_->pts = inputPoint_.offset;
        advance(inputPoint_, mixed_->nb_samples);
        postFilter_->push(mixed_.get());
    }
    // This comes even if the filter has no output yet: the block has been taken in, and the tracks
    // must be free for the next one.
    for (const auto& [id, track] : tracks_) track->resetMixingSources();
    return receive(out);
}

MixerStatus AudioSourceMixer::mixTracks(const Tracks& tracks) {
    MixerStatus worst = MixerStatus::kMixed;
    std::vector<AVFrame*> frames;
    for (const auto& track : tracks) {
        // Every track is tried even after one wasn't ready, so that each can finish and keep its
        // block. Taking the maximum relies on the order of the enum's values. A track with nothing
        // to play doesn't hold up the others.
        const MixerStatus status = track->mixSources();
        if (status == MixerStatus::kMixed) frames.push_back(track->getMixedFrame());
        if (track->wantsInput()) worst = std::max(worst, status);
    }
    if (worst != MixerStatus::kMixed) return worst;

    // Without any sound the block is still mixed, as silence, so that time goes on.
    if (frames.empty()) frames.push_back(mixSilence_.get());
    mixFrames(mixer_, mixFormat_, frames, mixSilence_.get(), mixed_.get());
    // A single source's block is still in that source's buffer, which is filled anew while the
    // filter behind may not have read it yet.
    av_frame_make_writable(mixed_.get());
    KESTROM_ASSERT(mixed_->nb_samples == samples_);
    return MixerStatus::kMixed;
}

MixerStatus AudioSourceMixer::receive(PlayPoint& out) {
    if (outputEnded_) {
        // The end is where the input stopped, whatever number of samples the filter gave back.
        out = outputPoint_ = inputPoint_;
        return MixerStatus::kEnd;
    }
    av_frame_unref(mixed_.get());
    const int result = postFilter_->recv(mixed_.get());
    // The filter wants more input first. The block just mixed is already in it, so the next cycle
    // renders the following one.
    if (result == AVERROR(EAGAIN)) return MixerStatus::kNotReady;
    if (result < 0) {
        KESTROM_ASSERT(inputEnded_);
        outputEnded_ = true;
        return MixerStatus::kNothing;  // the end is only the end if no more comes in the next cycle
    }
    mixed_->pts = outputPoint_.offset;
    advance(outputPoint_, mixed_->nb_samples);
    // The point is now behind the block, so with 7000 wanted first, a block ending at 7000 is
    // dropped and the one ending at 8000 is handed out.
    if (outputPoint_.samplePos <= firstWanted_) return MixerStatus::kNotReady;
    out = outputPoint_;
    return MixerStatus::kMixed;
}

// Times follow from the count of samples, so that they never drift.
void AudioSourceMixer::advance(PlayPoint& point, int64_t samples) const {
    point.samplePos += samples;
    point.offset = point.samplePos * 1000000 / mixFormat_.sampleRate;
}

}  // namespace duzevuzuve
