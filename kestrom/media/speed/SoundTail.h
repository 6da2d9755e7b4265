#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <vector>

namespace duzevuzuve {

// The latest tenth of a second of a sound. A stretcher reads further than it has come; where
// nothing follows, it goes on with this:
//
//     ~~~~/\~~~~~~~~/\~~  /\~~~~~~~~/\~~  ...
//        like the end      what followed there, again and again
//
// So the sound keeps its level and its pitch to the end. Samples are interleaved, with 16 bits.
class SoundTail {
public:
    void put(const short* samples, int frames, int channels, int sampleRate) {
        channels_ = channels;
        const size_t most = size_t(std::max(sampleRate / 10, 1)) * channels;
        samples_.insert(samples_.end(), samples, samples + size_t(frames) * channels);
        if (samples_.size() > most) samples_.erase(samples_.begin(), samples_.end() - most);
    }
    // What comes next: none only while nothing was put.
    std::vector<short> more() const {
        const size_t frames = samples_.size() / channels_;
        const size_t compared = frames / 20 * channels_, least = frames / 10 * channels_;
        const short* end = samples_.data() + samples_.size() - compared;
        size_t best = 0;
        int64_t smallest = INT64_MAX;
        for (size_t from = 0; from + compared + least <= samples_.size(); from += channels_) {
            int64_t difference = 0;
            for (size_t i = 0; i < compared; ++i)
                difference += std::abs(samples_[from + i] - end[i]);
            if (difference >= smallest) continue;
            smallest = difference;
            best = from;
        }
        return {samples_.begin() + ptrdiff_t(best + compared), samples_.end()};
    }
    void clear() { samples_.clear(); }

private:
    std::vector<short> samples_;
    int channels_ = 1;
};

}  // namespace duzevuzuve
