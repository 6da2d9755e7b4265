#pragma once

#include <array>

namespace duzevuzuve {

// Finds where something sets in that is much louder than what was heard before. A stretcher works
// in pieces of a tenth of a second and may bring what lies in one that much too early or too late.
// Begun anew at such a place, it gives a word or a clap exactly when the picture shows it, and
// nobody hears the seam.
class SoundOnset {
public:
    SoundOnset() { clear(); }

    // The sample frames before the next onset, or all of them. Samples are interleaved.
    int framesBefore(const short* samples, int frames, int channels, int sampleRate);
    void clear();

private:
    std::array<int, 10> peaks_;  // of the latest pieces of 5 ms, the newest first
    int background_;             // the loudest of them, without the newest ones
    int peak_;                   // of the piece that isn't full yet
    int frames_;
};

}  // namespace duzevuzuve
