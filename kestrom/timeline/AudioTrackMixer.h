#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/media/SourceAudioRenderTarget.h"

namespace duzevuzuve {

enum class MixerStatus {
    kMixed = 0,      // a block is ready
    kEnd = 1,        // the input has ended and nothing is left of it
    kNothing = 2,    // no source has sound for this block
    kNotReady = 3,   // a source's sound isn't decoded yet
    kOutOfStep = 4,  // a source is in another play period or has failed
};

// Mixes the sources of one track, block by block. Audio thread only.
class AudioTrackMixer {
public:
    AudioTrackMixer(const AVSampleAttributes& format, int samples);

    // Whether sources are still to be rendered for the current block.
    bool wantsInput() const;
    // The block that a source fills, made on first use, and handed back when it was rendered.
    std::shared_ptr<SourceAudioRenderTarget> getAudioSource(uint32_t id);
    void submitToMixer(std::shared_ptr<SourceAudioRenderTarget> source);

    MixerStatus mixSources();
    AVFrame* getMixedFrame() const;  // valid while the status is kMixed
    void resetMixingSources();
};

}  // namespace duzevuzuve
