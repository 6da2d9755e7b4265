#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/Export.h"
#include "kestrom/host/SampleBuffers.h"
#include "platform/AudioInputQueue.h"

namespace duzevuzuve {

class AudioCapturerDelegate {
public:
    virtual ~AudioCapturerDelegate() = default;
    // Interleaved 16-bit samples, lent for the call; on the microphone's thread.
    virtual void AudioCaptureOutputData(const void* data, uint32_t bytes) = 0;
};

// The microphone for hosts. A status is 0 or a negative errno.
class KESTROM_API AudioCapturer {
public:
    std::weak_ptr<AudioCapturerDelegate> delegate;

    int initWithAudioSampleRate(int rate, int channels);
    int startCapture();  // fails where there is no microphone
    void stopCapture() { queue_ = nullptr; }
    void close() { stopCapture(); }

    static const void* SampleBuffer2AudioData(const AudioSampleBuffer& buffer) {
        return buffer.samples.data();
    }
    static AudioSampleBuffer AudioData2SampleBuffer(const void* data, uint32_t bytes,
                                                    int sampleRate, int channels);

private:
    int sampleRate_ = 0;
    int channels_ = 0;
    std::unique_ptr<platform::AudioInputQueue> queue_;
};

}  // namespace duzevuzuve
