#pragma once

#include <cstdint>

#include "kestrom/core/EventReporter.h"
#include "kestrom/core/FFmpeg.h"
#include "kestrom/core/PlayPeriod.h"
#include "kestrom/core/StreamingStates.h"

namespace duzevuzuve {

class AudioSourceMixer;
class AudioTrackMixer;

// What every call of one audio block shares. It lives on the audio thread's stack.
struct AudioCommRenderEnv {
    PlayPoint playPoint;
    EventReporter* reporter = nullptr;
    StreamingStates* states = nullptr;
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
