#pragma once

#include <cstdint>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/EventReporter.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PlayPeriod.h"
#include "kestrom/core/StreamingStates.h"

namespace duzevuzuve {

class AudioSourceMixer;
class AudioTrackMixer;

// What every call of one audio block shares: AudioSourceMixer::getBlock() fills it in. It lives on
// the audio thread's stack.
struct AudioCommRenderEnv {
    PlayPoint playPoint;
    EventReporter* reporter = nullptr;
    StreamingStates* states = nullptr;
    AVSampleAttributes format;  // of the sound before it is mixed
    int64_t blockDuration = 0;  // us
    AudioSourceMixer* mixer = nullptr;
    AudioTrackMixer* trackMixer = nullptr;  // of the track that renders right now
};

// The sound that an effect changes in place.
struct AudioCustomRenderInfo {
    int64_t pts = 0;       // us in the receiver's own time
    int64_t duration = 0;  // of the receiver
    AVFrame* frame = nullptr;
};

}  // namespace duzevuzuve
