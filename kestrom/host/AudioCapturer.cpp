#include "kestrom/host/AudioCapturer.h"

#include <cerrno>
#include <cstring>

namespace duzevuzuve {

int AudioCapturer::initWithAudioSampleRate(int rate, int channels) {
    sampleRate_ = rate;
    channels_ = channels;
    return rate > 0 && channels > 0 ? 0 : -EINVAL;
}

int AudioCapturer::startCapture() {
    int status = 0;
    if (queue_ && queue_->hasEnded()) queue_ = nullptr;
    if (!queue_)
        queue_ = platform::AudioInputQueue::start(
            sampleRate_, channels_,
            [this](const int16_t* samples, int frames, int64_t) {
                if (const auto receiver = delegate.lock())
                    receiver->AudioCaptureOutputData(samples, uint32_t(frames * channels_ * 2));
            },
            status);
    return status;
}

AudioSampleBuffer AudioCapturer::AudioData2SampleBuffer(const void* data, uint32_t bytes,
                                                        int sampleRate, int channels) {
    AudioSampleBuffer buffer{sampleRate, channels, std::vector<int16_t>(bytes / 2)};
    std::memcpy(buffer.samples.data(), data, buffer.samples.size() * 2);
    return buffer;
}

}  // namespace duzevuzuve
