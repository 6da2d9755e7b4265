#include "platform/AudioOutputQueue.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <thread>

namespace platform {
namespace {

constexpr int kPeriodFrames = 512;

// SDL counts its users without a lock, and each film that plays has a thread of its own.
std::mutex sdlMutex;

AudioOutputQueue::Listener& listener() {
    static AudioOutputQueue::Listener current;
    return current;
}

}  // namespace

class AudioOutputQueue::Output {
public:
    virtual ~Output() = default;
    virtual void setRunning(bool running) = 0;
};

class AudioOutputQueue::SoundDevice : public Output {
public:
    SoundDevice(AudioOutputQueue& queue, int sampleRate, int channels) {
        std::lock_guard lock(sdlMutex);
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");  // Ctrl-C is the host's
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;
        initialised_ = true;
        SDL_AudioSpec wanted{};
        wanted.freq = sampleRate;
        wanted.format = AUDIO_S16SYS;
        wanted.channels = uint8_t(channels);
        wanted.samples = kPeriodFrames;
        wanted.userdata = &queue;
        wanted.callback = [](void* user, uint8_t* out, int bytes) {
            static_cast<AudioOutputQueue*>(user)->play(out, bytes);
        };
        device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    }
    ~SoundDevice() override {
        std::lock_guard lock(sdlMutex);
        if (device_) SDL_CloseAudioDevice(device_);
        if (initialised_) SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    bool works() const { return device_ != 0; }
    void setRunning(bool running) override { SDL_PauseAudioDevice(device_, running ? 0 : 1); }

private:
    bool initialised_ = false;
    SDL_AudioDeviceID device_ = 0;
};

class AudioOutputQueue::Pacer : public Output {
public:
    Pacer(AudioOutputQueue& queue, int sampleRate)
        : queue_(queue), sampleRate_(sampleRate), thread_([this] { run(); }) {}
    ~Pacer() override {
        setState(State::kEnded);
        thread_.join();
    }
    void setRunning(bool running) override { setState(running ? State::kRunning : State::kPaused); }

private:
    enum class State { kPaused, kRunning, kEnded };

    void setState(State state) {
        std::lock_guard lock(mutex_);
        state_ = state;
        changed_.notify_all();
    }
    void run() {
        std::vector<uint8_t> heard(size_t(kPeriodFrames) * queue_.frameBytes_);
        std::unique_lock lock(mutex_);
        while (state_ != State::kEnded) {
            changed_.wait(lock, [this] { return state_ != State::kPaused; });
            const auto start = std::chrono::steady_clock::now();
            for (int64_t frames = kPeriodFrames; state_ == State::kRunning;
                 frames += kPeriodFrames) {
                lock.unlock();
                queue_.play(heard.data(), int(heard.size()));
                lock.lock();
                changed_.wait_until(
                    lock, start + std::chrono::microseconds(frames * 1000000 / sampleRate_),
                    [this] { return state_ != State::kRunning; });
            }
        }
    }

    AudioOutputQueue& queue_;
    const int sampleRate_;
    std::mutex mutex_;
    std::condition_variable changed_;
    State state_ = State::kPaused;
    std::thread thread_;  // last: it uses the others
};

AudioOutputQueue::AudioOutputQueue(int sampleRate, int channels, Returned returned)
    : returned_(std::move(returned)), frameBytes_(channels * int(sizeof(int16_t))) {
    auto device = std::make_unique<SoundDevice>(*this, sampleRate, channels);
    if (device->works())
        output_ = std::move(device);
    else
        output_ = std::make_unique<Pacer>(*this, sampleRate);
}

AudioOutputQueue::~AudioOutputQueue() = default;

void AudioOutputQueue::enqueue(AudioBuffer* buffer) {
    std::lock_guard lock(mutex_);
    waiting_.push_back(buffer);
}

void AudioOutputQueue::setRunning(bool running) {
    {
        std::lock_guard lock(mutex_);
        running_ = running;
    }
    output_->setRunning(running);
}

void AudioOutputQueue::reset() {
    std::deque<AudioBuffer*> dropped;
    {
        std::lock_guard lock(mutex_);
        dropped.swap(waiting_);
        position_ = 0;
    }
    for (AudioBuffer* buffer : dropped) returned_(buffer);
}

int AudioOutputQueue::untouchedCount() const {
    std::lock_guard lock(mutex_);
    return untouchedCountLocked();
}

bool AudioOutputQueue::rewrite(int place, const std::function<void(AudioBuffer&)>& change) {
    std::lock_guard lock(mutex_);
    if (place >= untouchedCountLocked()) return false;
    change(**(waiting_.rbegin() + place));
    return true;
}

// The output's thread asks for what is to be heard next; where nothing waits, silence.
void AudioOutputQueue::play(uint8_t* out, int bytes) {
    std::vector<AudioBuffer*> played;
    int filled = 0;
    {
        std::lock_guard lock(mutex_);
        while (running_ && filled < bytes && !waiting_.empty()) {
            AudioBuffer* const buffer = waiting_.front();
            const int count =
                int(std::min<size_t>(buffer->data.size() - position_, bytes - filled));
            std::memcpy(out + filled, buffer->data.data() + position_, size_t(count));
            filled += count;
            position_ += size_t(count);
            if (position_ < buffer->data.size()) break;
            played.push_back(buffer);
            waiting_.pop_front();
            position_ = 0;
        }
    }
    std::memset(out + filled, 0, size_t(bytes - filled));
    if (listener())
        listener()(reinterpret_cast<const int16_t*>(out), filled / frameBytes_,
                   (bytes - filled) / frameBytes_);
    for (AudioBuffer* buffer : played) returned_(buffer);
}

void AudioOutputQueue::setListener(Listener current) {
    listener() = std::move(current);
}

}  // namespace platform
