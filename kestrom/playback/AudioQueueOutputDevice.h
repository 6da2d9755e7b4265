#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <vector>

#include "kestrom/playback/AudioOutputDevice.h"
#include "platform/AudioOutputQueue.h"

namespace duzevuzuve {

// The sound of the preview, through ten buffers of the device's output queue.
class AudioQueueOutputDevice : public AudioOutputDevice {
public:
    using AudioOutputDevice::AudioOutputDevice;
    ~AudioQueueOutputDevice() override { close(); }

    bool open() override;
    void pause() override;
    void flush() override;
    void close() override;
    bool write(const uint8_t* data, int size) override;
    int takeBack() override;
    bool isBehind() const override { return takenBack_ > 0; }
    void fallSilent() override;
    int64_t getLatencyUs() const override;

private:
    bool rewrite(const uint8_t* data, int size);
    platform::AudioBuffer* getFreeBuffer();

    std::vector<platform::AudioBuffer> buffers_;
    std::unique_ptr<platform::AudioOutputQueue> queue_;
    bool started_ = false;
    int largestWrite_ = 0;  // bytes, since the last flush
    int takenBack_ = 0;     // blocks that are still to be written again
    bool splices_ = false;  // the next one of them goes on from old sound

    std::mutex mutex_;  // guards the list, which the queue's thread fills
    std::condition_variable returned_;
    std::vector<platform::AudioBuffer*> free_;
};

}  // namespace duzevuzuve
