#include "platform/AudioInputQueue.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <mutex>
#include <shared_mutex>
#include <vector>

extern "C" {
#include <alsa/asoundlib.h>
#include <libavutil/time.h>
}

namespace platform {
namespace {

constexpr int kPiecesPerSecond = 50;
constexpr unsigned kBufferUs = 500000;  // what the device keeps while this process is held up

struct InstalledSource {
    std::mutex mutex;
    AudioInputQueue::Source source;
    std::shared_timed_mutex asking;  // shared by all queues that ask theirs
    std::atomic<bool> isOver = false;
};

InstalledSource& installed() {
    static auto* const installed = new InstalledSource;  // a recorder may outlive all statics
    return *installed;
}

// A source may use the app's globals. exit() calls this before it destroys what was there when
// atexit() was called, and from then on no source is asked.
void endSources() {
    if (installed().isOver.exchange(true)) return;
    // One that waits for the app, or that ends it, would never return.
    std::unique_lock lock(installed().asking, std::chrono::seconds(3));
}

}  // namespace

class AudioInputQueue::Input {
public:
    virtual ~Input() = default;
    // Takes up to so many frames that are there already, none when they are fewer than `least`, and
    // tells when the first one was heard. Negative when no more will come.
    virtual int read(int16_t* samples, int frames, int least, int64_t& time) = 0;
    // By how much its clock may be ahead of ours.
    virtual double fastest() const { return 1; }
};

class AudioInputQueue::Microphone : public Input {
public:
    Microphone(int sampleRate, int channels, int& status) : sampleRate_(sampleRate) {
        // That there is no microphone is nothing to write to the terminal.
        snd_lib_error_set_local([](auto...) {});
        status = snd_pcm_open(&pcm_, "default", SND_PCM_STREAM_CAPTURE, SND_PCM_NONBLOCK);
        if (status >= 0)
            status = snd_pcm_set_params(pcm_, SND_PCM_FORMAT_S16, SND_PCM_ACCESS_RW_INTERLEAVED,
                                        unsigned(channels), unsigned(sampleRate), 1, kBufferUs);
        if (status >= 0) status = snd_pcm_start(pcm_);
        snd_lib_error_set_local(nullptr);
    }
    ~Microphone() override {
        if (pcm_) snd_pcm_close(pcm_);
    }

    int read(int16_t* samples, int frames, int least, int64_t& time) override {
        snd_pcm_sframes_t ready = 0, delay = 0;
        int status = snd_pcm_avail_delay(pcm_, &ready, &delay);
        if (status >= 0 && ready < least) return 0;
        if (status >= 0) {
            time = av_gettime_relative() - std::max<int64_t>(delay, 0) * 1000000 / sampleRate_;
            status = int(snd_pcm_readi(pcm_, samples, snd_pcm_uframes_t(frames)));
        }
        if (status >= 0) return status;
        if (status == -EAGAIN) return 0;
        // It ran over, or the machine slept.
        status = snd_pcm_recover(pcm_, status, 1);
        if (snd_pcm_state(pcm_) == SND_PCM_STATE_PREPARED) status = snd_pcm_start(pcm_);
        return std::min(status, 0);
    }
    double fastest() const override { return 1.005; }

private:
    snd_pcm_t* pcm_ = nullptr;
    const int sampleRate_;
};

class AudioInputQueue::SourceInput : public Input {
public:
    SourceInput(Source source, int sampleRate, int channels)
        : source_(std::move(source)), sampleRate_(sampleRate), channels_(channels) {
        std::atexit(endSources);
    }

    int read(int16_t* samples, int frames, int, int64_t& time) override {
        std::shared_lock lock(installed().asking);
        if (ended_ || installed().isOver) return -1;
        time = start_ + taken_ * 1000000 / sampleRate_;
        const int count = source_(samples, frames, sampleRate_, channels_);
        if (taken_ == 0) std::atexit(endSources);  // before what the source has made for itself
        ended_ = count < frames;
        taken_ += count;
        return count;
    }

private:
    const Source source_;
    const int sampleRate_;
    const int channels_;
    const int64_t start_ = av_gettime_relative();
    int64_t taken_ = 0;
    bool ended_ = false;
};

struct AudioInputQueue::Recording {
    Recording(std::unique_ptr<Input> input, int sampleRate, int channels, Received received)
        : input(std::move(input)),
          sampleRate(sampleRate),
          channels(channels),
          received(std::move(received)) {}
    void run();

    const std::unique_ptr<Input> input;
    const int sampleRate;
    const int channels;
    const Received received;
    std::atomic<bool> stopping = false;
    std::atomic<bool> ended = false;
};

std::unique_ptr<AudioInputQueue> AudioInputQueue::start(int sampleRate, int channels,
                                                        Received received, int& status) {
    constexpr int kHighestRate = 768000, kMostChannels = 32;
    const auto within = [](int value, int most) { return value > 0 && value <= most; };
    status = within(sampleRate, kHighestRate) && within(channels, kMostChannels) ? 0 : -EINVAL;
    if (status < 0) return nullptr;
    std::unique_ptr<Input> input;
    {
        std::lock_guard lock(installed().mutex);
        if (installed().source)
            input = std::make_unique<SourceInput>(installed().source, sampleRate, channels);
    }
    if (!input) input = std::make_unique<Microphone>(sampleRate, channels, status);
    if (status < 0) return nullptr;
    std::unique_ptr<AudioInputQueue> queue(new AudioInputQueue);
    queue->recording_ =
        std::make_shared<Recording>(std::move(input), sampleRate, channels, std::move(received));
    queue->thread_ = std::thread([recording = queue->recording_] { recording->run(); });
    return queue;
}

AudioInputQueue::~AudioInputQueue() {
    recording_->stopping = true;
    if (thread_.get_id() == std::this_thread::get_id()) {
        recording_->ended = true;
        thread_.detach();
    } else {
        thread_.join();
    }
}

bool AudioInputQueue::hasEnded() const {
    return recording_->ended;
}

// Never takes more than there can have been since the start: a device that plays a file would give
// all of it at once.
void AudioInputQueue::Recording::run() {
    const int piece = std::max(sampleRate / kPiecesPerSecond, 1);
    std::vector<int16_t> samples(size_t(piece) * channels);
    const int64_t start = av_gettime_relative();
    int64_t taken = 0;
    const auto heard = [&] {
        return int64_t(double(av_gettime_relative() - start) / 1e6 * sampleRate *
                       input->fastest()) -
               taken;
    };
    for (bool last = false; !last;) {
        last = stopping;
        const int least = last ? 1 : piece;
        // What is heard meanwhile waits for the next round: a slow listener would never let it end.
        int64_t waiting = heard();
        for (int count = 1; count > 0 && waiting >= least && !ended;
             taken += count, waiting -= count) {
            int64_t time = 0;
            count =
                input->read(samples.data(), int(std::min<int64_t>(waiting, piece)), least, time);
            if (count > 0) received(samples.data(), count, time);
            if (count < 0) ended = last = true;
        }
        if (!last) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

void AudioInputQueue::setSource(Source source) {
    std::lock_guard lock(installed().mutex);
    installed().source = std::move(source);
}

}  // namespace platform
