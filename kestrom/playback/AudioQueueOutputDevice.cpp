#include "kestrom/playback/AudioQueueOutputDevice.h"

#include <algorithm>
#include <chrono>

#include "kestrom/core/Assert.h"

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {
namespace {

constexpr int kBufferCount = 10;
constexpr int kBufferBytes = 5000;

}  // namespace

bool AudioQueueOutputDevice::open() {
    if (queue_) return true;
    buffers_ = std::vector<platform::AudioBuffer>(kBufferCount);
    free_.clear();
    for (platform::AudioBuffer& buffer : buffers_) {
        buffer.data.reserve(kBufferBytes);
        free_.push_back(&buffer);
    }
    const auto takeBack = [this](platform::AudioBuffer* buffer) {
        {
            std::lock_guard lock(mutex_);
            free_.push_back(buffer);
        }
        returned_.notify_all();
    };
    queue_ = std::make_unique<platform::AudioOutputQueue>(format_.sampleRate, format_.channels,
                                                          takeBack);
    return true;
}

void AudioQueueOutputDevice::pause() {
    if (queue_) queue_->pause();
    started_ = false;
}

void AudioQueueOutputDevice::flush() {
    pause();
    if (queue_) queue_->reset();
    largestWrite_ = 0;
}

void AudioQueueOutputDevice::close() {
    queue_.reset();
    started_ = false;
    largestWrite_ = 0;
}

void AudioQueueOutputDevice::write(const uint8_t* data, int size) {
    KESTROM_ASSERT(size <= kBufferBytes);
    if (queue_ && !started_) {
        queue_->start();
        started_ = true;
    }
    platform::AudioBuffer* const buffer = queue_ ? getFreeBuffer() : nullptr;
    if (!buffer) {
        // Without an output the caller still goes on at the pace of the sound.
        av_usleep(unsigned(durationUs(size)));
        return;
    }
    buffer->data.assign(data, data + size);
    queue_->enqueue(buffer);
    largestWrite_ = std::max(largestWrite_, size);
}

platform::AudioBuffer* AudioQueueOutputDevice::getFreeBuffer() {
    std::unique_lock lock(mutex_);
    if (!returned_.wait_for(lock, std::chrono::seconds(1), [this] { return !free_.empty(); })) {
        av_log(nullptr, AV_LOG_ERROR, "AudioQueue: getAvailableAudioQueueBufferTimeOut failed\n");
        return nullptr;
    }
    platform::AudioBuffer* const buffer = free_.back();
    free_.pop_back();
    return buffer;
}

// Every buffer is full in steady play, so the sound is as far behind as all of them are long.
int64_t AudioQueueOutputDevice::getLatencyUs() const {
    return durationUs(int64_t(largestWrite_) * kBufferCount);
}

}  // namespace duzevuzuve
