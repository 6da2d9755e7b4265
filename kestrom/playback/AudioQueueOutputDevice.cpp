/*
 * Feeds 16-bit sound to the platform's output queue from a fixed set of buffers, and can replace
 * queued blocks that are still untouched. write() fills a free buffer and enqueues it; the queue's
 * callback puts it back on the free list, so a caller that is ahead waits there. After takeBack()
 * the next writes go into queued blocks instead, until all of those are replaced or fallSilent()
 * fills the rest with zeros. The mutex covers the free list alone, which the queue's thread also
 * changes.
 */
#include "kestrom/playback/AudioQueueOutputDevice.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "kestrom/core/Assert.h"

extern "C" {
#include <libavutil/time.h>
}

namespace duzevuzuve {
namespace {

constexpr int kBufferCount = 10;
constexpr int kBufferBytes = 5000;

// The beginning of the new block comes out of the old one, so that nothing clicks.
void fadeOver(const std::vector<uint8_t>& from, std::vector<uint8_t>& to, int channels) {
    constexpr int kFrames = 220;  // 5 ms
    const auto* old = reinterpret_cast<const int16_t*>(from.data());
    auto* samples = reinterpret_cast<int16_t*>(to.data());
    const int count =
        std::min(kFrames * channels, int(std::min(from.size(), to.size()) / sizeof(int16_t)));
    // i / channels is the frame, so all channels of a frame get the same weight. In stereo, i =
    // 220 is frame 110: old 1000 and new 3000 give 1000 + 2000 * 110 / 220 = 2000.
    for (int i = 0; i < count; ++i)
        samples[i] = int16_t(old[i] + (samples[i] - old[i]) * (i / channels) / kFrames);
}

}  // namespace

bool AudioQueueOutputDevice::open() {
    if (queue_) return true;
    buffers_ = std::vector<platform::AudioBuffer>(kBufferCount);
    free_.clear();
    for (platform::AudioBuffer& buffer : buffers_) {
        buffer.data.reserve(kBufferBytes);
        free_.push_back(&buffer);
    }
    // The callback holds a bare this. The destructor's close() ends the queue while the mutex and
    // the list still exist; as later members they would otherwise be destroyed before it.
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
    largestWrite_ = takenBack_ = 0;
}

void AudioQueueOutputDevice::close() {
    queue_.reset();
    started_ = false;
    largestWrite_ = takenBack_ = 0;
}

bool AudioQueueOutputDevice::write(const uint8_t* data, int size) {
    KESTROM_ASSERT(size <= kBufferBytes);
    if (queue_ && !started_) {
        queue_->start();
        started_ = true;
    }
    if (takenBack_ > 0) return rewrite(data, size);
    platform::AudioBuffer* const buffer = queue_ ? getFreeBuffer() : nullptr;
    if (!buffer) {
        // Without an output the caller still goes on at the pace of the sound.
        av_usleep(unsigned(durationUs(size)));
        return true;
    }
    buffer->data.assign(data, data + size);
    queue_->enqueue(buffer);
    largestWrite_ = std::max(largestWrite_, size);
    return true;
}

// One more block stays, which gives time to make the first new one.
int AudioQueueOutputDevice::takeBack() {
    const int possible = queue_ ? queue_->untouchedCount() - 1 : 0;
    // Of 7 untouched blocks 6 are taken back, and rewrite() then passes 5 down to 0. A repeated
    // call gives 0 unless more can be had, and then the new total, not the increase.
    if (possible <= takenBack_) return 0;
    splices_ = true;
    return takenBack_ = possible;
}

bool AudioQueueOutputDevice::rewrite(const uint8_t* data, int size) {
    const bool inTime = queue_->rewrite(--takenBack_, [&](platform::AudioBuffer& buffer) {
        const std::vector<uint8_t> old = std::exchange(buffer.data, {data, data + size});
        if (splices_) fadeOver(old, buffer.data, format_.channels);
    });
    // The fade stays due until a block is replaced in time: after a late one the old sound was
    // heard, so the next block still follows old sound.
    splices_ = splices_ && !inTime;
    return inTime;
}

void AudioQueueOutputDevice::fallSilent() {
    const std::vector<uint8_t> silence(size_t(largestWrite_), 0);
    while (takenBack_ > 0) rewrite(silence.data(), largestWrite_);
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
