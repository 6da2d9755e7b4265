#include "kestrom/media/speed/SoundOnset.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace duzevuzuve {

int SoundOnset::framesBefore(const short* samples, int frames, int channels, int sampleRate) {
    constexpr int kQuiet = 100;  // -50 dB
    const int silence = sampleRate * 3 / 100;
    for (int i = 0; i < frames; ++i, samples += channels) {
        const bool quiet = std::all_of(samples, samples + channels,
                                       [](short sample) { return std::abs(sample) < kQuiet; });
        if (quiet)
            ++quietFrames_;
        else if (std::exchange(quietFrames_, 0) > silence)  // which may be 0
            return i;
    }
    return frames;
}

}  // namespace duzevuzuve
