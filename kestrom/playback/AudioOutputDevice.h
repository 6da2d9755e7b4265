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

    // Waits until there is room, which paces the caller. False for a block that came too late.
    virtual bool write(const uint8_t* data, int size) = 0;
    // For sound that has changed: the next blocks written take the place of those that were written
    // last and aren't heard yet. The answer is their number, or 0 where no more can be taken back
    // than already is. One that comes too late is left out.
    virtual int takeBack() { return 0; }
    // Whether such a block is still to come.
    virtual bool isBehind() const { return false; }
    // None comes: silence takes the places that are left.
    virtual void fallSilent() {}
    // How long the newest block takes until it is heard.
    virtual int64_t getLatencyUs() const = 0;

protected:
    int64_t durationUs(int64_t bytes) const {
        return bytes / (format_.channels * 2) * 1000000 / format_.sampleRate;
    }

    const AVSampleAttributes format_;
};

}  // namespace duzevuzuve
