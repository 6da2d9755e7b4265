#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>
#include <set>
#include <string>
#include <vector>

#include "tests/support/LavfiSource.h"

// Tones to put in and to measure. Samples have 16 bits and one channel.

inline constexpr int kRate = 44100;

inline std::vector<short> sine(double hertz, int samples) {
    std::vector<short> wave(samples);
    for (int i = 0; i < samples; ++i)
        wave[i] = short(12000 * std::sin(2 * std::numbers::pi * hertz * i / kRate));
    return wave;
}

inline double frequency(const std::vector<short>& wave) {
    int rising = 0;
    for (size_t i = 1; i < wave.size(); ++i) rising += wave[i - 1] < 0 && wave[i] >= 0;
    return double(rising) * kRate / wave.size();
}

inline double loudness(const std::vector<short>& wave) {
    double sum = 0;
    for (const short sample : wave) sum += double(sample) * sample;
    return std::sqrt(sum / wave.size());
}

// All sound of a filter description in 16 bits; with the time behind its last sample.
struct Sound {
    explicit Sound(const std::string& description) {
        LavfiSource source(description, false);
        while (const AVFramePtr frame = source.next()) {
            const auto* data = reinterpret_cast<const short*>(frame->data[0]);
            wave.insert(wave.end(), data, data + frame->nb_samples * frame->channels);
            end = frame->pts + int64_t(frame->nb_samples) * 1000000 / frame->sample_rate;
        }
    }
    std::vector<short> wave;
    int64_t end = 0;
};

// The frames of a picture description, and the times at which they stand.
inline int frameRateOut(const std::string& description, std::set<int64_t>& times) {
    LavfiSource source(description, true);
    int frames = 0;
    while (const AVFramePtr frame = source.next()) {
        times.insert(frame->pts);
        ++frames;
    }
    return frames;
}
