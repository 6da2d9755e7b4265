#pragma once

#include <algorithm>
#include <vector>

namespace duzevuzuve {

// The latest tenth of a second of a sound. A stretcher reads further than it has come; where
// nothing follows it goes on with this, backwards and forwards in turn, and the sound keeps its
// level to the end. Samples are interleaved, with 16 bits.
class SoundTail {
public:
    void put(const short* samples, int frames, int channels, int sampleRate) {
        channels_ = channels;
        const size_t most = size_t(std::max(sampleRate / 10, 1)) * channels;
        samples_.insert(samples_.end(), samples, samples + size_t(frames) * channels);
        if (samples_.size() > most) samples_.erase(samples_.begin(), samples_.end() - most);
    }
    // What comes next: none only while nothing was put.
    const std::vector<short>& turn() {
        std::reverse(samples_.begin(), samples_.end());
        for (auto frame = samples_.begin(); frame != samples_.end(); frame += channels_)
            std::reverse(frame, frame + channels_);
        return samples_;
    }
    void clear() { samples_.clear(); }

private:
    std::vector<short> samples_;
    int channels_ = 1;
};

}  // namespace duzevuzuve
