#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/PlayPeriod.h"
#include "kestrom/timeline/AudioTrackMixer.h"

namespace duzevuzuve {

// Mixes the tracks of a timeline, block by block. Audio thread only.
class AudioSourceMixer {
public:
    // The mixer of one track, made on first use, and handed back when the track was rendered.
    std::shared_ptr<AudioTrackMixer> getAudioTrack(uint32_t id);
    void submitToMixer(std::shared_ptr<AudioTrackMixer> track);
    // No more sound comes; what is under way is still mixed.
    void setEofInput();

    int64_t getOneMixDuration() const;  // us of one block
    const AVSampleAttributes& getMixFormat() const;
};

}  // namespace duzevuzuve
