#include "kestrom/media/speed/SoundOnset.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

namespace duzevuzuve {

// As after a bang: a while must pass until the next onset.
void SoundOnset::clear() {
    background_ = INT16_MAX;
    peaks_.fill(background_);
    peak_ = frames_ = 0;
}

int SoundOnset::framesBefore(const short* samples, int frames, int channels, int sampleRate) {
    constexpr int kJump = 3;         // 10 dB
    constexpr int kAttack = 3;       // pieces: codecs smear a sound ahead of itself
    constexpr int kInaudible = 100;  // -50 dB
    const int piece = sampleRate / 200;
    for (int i = 0; i < frames; ++i) {
        int loudest = 0;
        for (int channel = 0; channel < channels; ++channel)
            loudest = std::max(loudest, std::abs(int(*samples++)));
        if (loudest > kJump * background_ + kInaudible) {
            clear();
            return std::max(i - sampleRate / 1000, 0);  // its first wave began a little earlier
        }
        peak_ = std::max(peak_, loudest);
        if (++frames_ < piece) continue;
        std::shift_right(peaks_.begin(), peaks_.end(), 1);
        peaks_[0] = peak_;
        background_ = *std::max_element(peaks_.begin() + kAttack, peaks_.end());
        peak_ = frames_ = 0;
    }
    return frames;
}

}  // namespace duzevuzuve
