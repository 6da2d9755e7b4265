#pragma once

#include <cstdint>

#include "kestrom/core/AVSampleAttributes.h"

namespace duzevuzuve {

// Plays blocks of interleaved 16-bit sound. Audio thread only.
class AudioOutputDevice {
public:
    explicit AudioOutputDevice(const AVSampleAttributes& format) : format_(format) {}
    virtual ~AudioOutputDevice() = default;
    AudioOutputDevice(const AudioOutputDevice&) = delete;
    AudioOutputDevice& operator=(const AudioOutputDevice&) = delete;

    virtual bool open() = 0;   // also goes on after a pause
    virtual void pause() = 0;  // what is written stays
    virtual void flush() = 0;  // what is written is dropped
    virtual void close() = 0;

    // Waits until there is room, which paces the caller.
    virtual void write(const uint8_t* data, int size) = 0;
    // How long the newest block takes until it is heard.
    virtual int64_t getLatencyUs() const = 0;

protected:
    int64_t durationUs(int64_t bytes) const {
        return bytes / (format_.channels * 2) * 1000000 / format_.sampleRate;
    }

    const AVSampleAttributes format_;
};

}  // namespace duzevuzuve
