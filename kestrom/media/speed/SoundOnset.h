#pragma once

namespace duzevuzuve {

// Finds where sound sets in after silence. A stretcher works in pieces of a tenth of a second and
// may bring what lies in one that much too early or too late. Begun anew at such a place, it gives
// a word or a clap exactly when the picture shows it, and nobody hears the seam.
class SoundOnset {
public:
    // The sample frames before the next onset, or all of them. Samples are interleaved.
    int framesBefore(const short* samples, int frames, int channels, int sampleRate);
    void clear() { quietFrames_ = 0; }

private:
    int quietFrames_ = 0;
};

}  // namespace duzevuzuve
