#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/media/clip/SourceAudioRenderTarget.h"
#include "kestrom/timeline/FFmpegAudioMixer.h"

namespace duzevuzuve {

enum class MixerStatus {
    kMixed = 0,      // a block is ready
    kEnd = 1,        // the input has ended and nothing is left of it
    kNothing = 2,    // no source has sound for this block
    kNotReady = 3,   // a source's sound isn't decoded yet
    kOutOfStep = 4,  // a source is in another play period or has failed
};

// Mixes the sources of one track, block by block. A block that can't be finished in one cycle of
// the audio thread is tried again in the next ones; once finished, it is kept until the whole
// timeline's block is. Audio thread only.
class AudioTrackMixer {
public:
    AudioTrackMixer(const AVSampleAttributes& format, int samples);

    // A cycle begins: first thing, even when no source will be submitted in it.
    void beginCycle() { triedThisCycle_ = false; }
    // Whether sources are still to be rendered for the current block.
    bool wantsInput() const {
        return status_ == MixerStatus::kNotReady || status_ == MixerStatus::kOutOfStep;
    }
    // The block that a source fills, made on first use, and handed back when it was rendered. Until
    // the track has its block, every cycle hands back those of all sources, in the same order.
    std::shared_ptr<SourceAudioRenderTarget> getAudioSource(uint32_t id);
    void submitToMixer(std::shared_ptr<SourceAudioRenderTarget> source);

    MixerStatus mixSources();
    AVFrame* getMixedFrame() const { return mixed_.get(); }  // while the status is kMixed
    void resetMixingSources();                               // on to the next block

private:
    MixerStatus checkSources();

    const AVSampleAttributes format_;
    const int samples_;  // of a block
    std::map<uint32_t, std::shared_ptr<SourceAudioRenderTarget>> sources_;
    std::vector<std::shared_ptr<SourceAudioRenderTarget>> submitted_;
    MixerStatus status_ = MixerStatus::kNotReady;
    bool triedThisCycle_ = false;

    FFmpegAudioMixer mixer_;  // has inputs once two sources sounded together
    AVFramePtr silence_;
    AVFramePtr mixed_ = newAVFrame();
};

// A block of nothing.
AVFramePtr createSilence(const AVSampleAttributes& format, int samples);
// Sums the frames, at least one, into `sum`. The graph only ever grows: inputs without a frame get
// the silence.
void mixFrames(FFmpegAudioMixer& mixer, const AVSampleAttributes& format,
               const std::vector<AVFrame*>& frames, AVFrame* silence, AVFrame* sum);

}  // namespace duzevuzuve
