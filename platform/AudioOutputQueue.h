#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace platform {

struct AudioBuffer {
    std::vector<uint8_t> data;  // interleaved 16-bit samples
};

// Plays buffers of sound one after the other: through the machine's sound device, or, where there
// is none, silently at the same pace.
class AudioOutputQueue {
public:
    // Gets each buffer back once it was played or dropped; called on the queue's own thread, and by
    // reset().
    using Returned = std::function<void(AudioBuffer*)>;

    AudioOutputQueue(int sampleRate, int channels, Returned returned);
    ~AudioOutputQueue();  // stops at once; buffers aren't returned
    AudioOutputQueue(const AudioOutputQueue&) = delete;
    AudioOutputQueue& operator=(const AudioOutputQueue&) = delete;

    // The queue starts out paused. The caller keeps the buffer alive until it comes back.
    void enqueue(AudioBuffer* buffer);
    void start() { setRunning(true); }
    void pause() { setRunning(false); }
    void reset();  // drops what is waiting

    // How many of the waiting buffers nothing was played of yet.
    int untouchedCount() const;
    // Changes the sound of one of them, the newest being 0. False when it is played by now.
    bool rewrite(int place, const std::function<void(AudioBuffer&)>& change);

    // Hears all sound of the process as it is played, on the queues' threads, and how many silent
    // frames followed because nothing more was waiting. For tests; set it while no queue exists.
    using Listener = std::function<void(const int16_t* samples, int frames, int missing)>;
    static void setListener(Listener listener);

private:
    // Whoever drains the queue in real time.
    class Output;
    class SoundDevice;
    class Pacer;

    void setRunning(bool running);
    int untouchedCountLocked() const { return int(waiting_.size()) - (position_ > 0); }
    void play(uint8_t* out, int bytes);

    const Returned returned_;
    const int frameBytes_;
    mutable std::mutex mutex_;  // guards what follows; never held while a buffer is returned
    std::deque<AudioBuffer*> waiting_;
    size_t position_ = 0;  // in the first buffer
    bool running_ = false;
    std::unique_ptr<Output> output_;  // last, so that it ends first
};

}  // namespace platform
