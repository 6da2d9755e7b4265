#pragma once

#include <chrono>
#include <cmath>
#include <complex>
#include <functional>
#include <mutex>
#include <numbers>
#include <vector>

#include "platform/AudioOutputQueue.h"

// The left channel of all sound played while it lives. Make it before anything plays, and let it
// outlive the player.
class HeardSound {
public:
    using Clock = std::chrono::steady_clock;

    HeardSound() {
        platform::AudioOutputQueue::setListener(
            [this](const int16_t* samples, int frames, int missing) {
                std::lock_guard lock(mutex_);
                hearLocked(samples, frames);
                if (!samples_.empty()) missingFrames_ += missing;
            });
    }
    ~HeardSound() { platform::AudioOutputQueue::setListener(nullptr); }
    HeardSound(const HeardSound&) = delete;
    HeardSound& operator=(const HeardSound&) = delete;

    // A clock to read whenever something is heard.
    void follow(std::function<int64_t()> clock) {
        std::lock_guard lock(mutex_);
        clock_ = std::move(clock);
    }
    // What it said, by the number of samples heard before.
    std::vector<std::pair<size_t, int64_t>> positions() const {
        std::lock_guard lock(mutex_);
        return positions_;
    }
    // From the first sound on. Where the player was late there is no gap in them.
    std::vector<float> samples() const {
        std::lock_guard lock(mutex_);
        return samples_;
    }
    // How long the player was late, all in all.
    double missingSeconds() const {
        std::lock_guard lock(mutex_);
        return double(missingFrames_) / 44100;
    }
    // When a sound began after at least 0.3 s of silence.
    std::vector<Clock::time_point> onsets() const {
        std::lock_guard lock(mutex_);
        return onsets_;
    }

private:
    void hearLocked(const int16_t* samples, int frames) {
        const auto now = Clock::now();
        if (clock_ && !samples_.empty()) positions_.emplace_back(samples_.size(), clock_());
        for (int i = 0; i < frames; ++i) {
            const float sample = float(samples[2 * i]) / 32768;
            if (!samples_.empty() || sample != 0) samples_.push_back(sample);
            if (std::abs(sample) < 0.02F) continue;
            const auto time = now + std::chrono::microseconds(i * 1000000LL / 44100);
            if (time - lastLoud_ > std::chrono::milliseconds(300)) onsets_.push_back(time);
            lastLoud_ = time;
        }
    }

    mutable std::mutex mutex_;
    std::function<int64_t()> clock_;
    std::vector<std::pair<size_t, int64_t>> positions_;
    std::vector<float> samples_;
    int64_t missingFrames_ = 0;
    std::vector<Clock::time_point> onsets_;
    Clock::time_point lastLoud_;
};

// The amplitude of one tone in a piece of sound that is whole periods of it long.
inline double toneLevel(const float* samples, int count, double hertz, int rate) {
    std::complex<double> sum;
    for (int i = 0; i < count; ++i)
        sum += double(samples[i]) * std::polar(1.0, 2 * std::numbers::pi * hertz * i / rate);
    return 2 * std::abs(sum) / count;
}
