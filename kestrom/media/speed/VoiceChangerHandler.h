#pragma once

#include <memory>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/media/speed/VoiceParameters.h"

namespace duzevuzuve {

// Changes the voice in a stream of raw interleaved samples. A change of its settings drops the
// sound that is still inside. It waits for the sound recorder: clips change voices by frames.
class VoiceChangerHandler {
public:
    // With SoundTouch, or else with FFmpeg's filters.
    explicit VoiceChangerHandler(bool useSoundTouch) : useSoundTouch_(useSoundTouch) {}

    void setTone(double pitch, double tempo, double rate);
    void setAudioParameters(const AVSampleAttributes& in, const AVSampleAttributes& out);

    void put(uint8_t* data, int bytes);
    int receive(uint8_t* buffer, int bytes);  // returns the bytes that were ready
    void flush();

private:
    std::shared_ptr<AVStreamFilter> createFilter() const;

    const bool useSoundTouch_;
    VoiceChangerParameter tone_;
    AVSampleAttributes in_;
    AVSampleAttributes out_;
    std::shared_ptr<AVStreamFilter> filter_;  // made with the first sound
};

}  // namespace duzevuzuve
