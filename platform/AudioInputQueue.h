#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <thread>

#include "platform/Export.h"

namespace platform {

// Records sound: from the machine's microphone, or from what a host puts in its place.
class PLATFORM_API AudioInputQueue {
public:
    // About 20 ms of interleaved 16-bit samples, lent for the call; the time, in microseconds of
    // the monotonic clock, is that of the first one. On the queue's own thread.
    using Received = std::function<void(const int16_t* samples, int frames, int64_t time)>;

    // Null, with an errno as status, when there is no microphone.
    static std::unique_ptr<AudioInputQueue> start(int sampleRate, int channels, Received received,
                                                  int& status);
    // What was heard until now still arrives, unless the listener itself ends it.
    ~AudioInputQueue();
    AudioInputQueue(const AudioInputQueue&) = delete;
    AudioInputQueue& operator=(const AudioInputQueue&) = delete;

    // The microphone is gone; nothing more will come.
    bool hasEnded() const;

    // Takes the place of the microphone for queues that start from now on; it is asked as time
    // passes. It fills in samples and returns how many frames there are: fewer end it. Null brings
    // the microphone back.
    using Source = std::function<int(int16_t* samples, int frames, int sampleRate, int channels)>;
    static void setSource(Source source);

private:
    // Where the samples come from.
    class Input;
    class Microphone;
    class SourceInput;

    // What the thread works on: it outlives a queue that its listener ends.
    struct Recording;

    AudioInputQueue() = default;

    std::shared_ptr<Recording> recording_;
    std::thread thread_;
};

}  // namespace platform
