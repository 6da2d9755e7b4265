#pragma once

#include <soundtouch/FIFOSampleBuffer.h>

#include <vector>

#include "kestrom/media/speed/SoundTail.h"

namespace soundtouch {

// The lengths that a stretch at one tempo works with, in sample frames.
struct TDStretchParameter {
    TDStretchParameter(double tempo, int sampleRate, int channels);

    double tempo;
    int sampleRate;
    int channels;

    int overlapLength;   // the cross-fade between two sequences
    int seekLength;      // how far the best place for the next sequence is searched
    int sequenceLength;  // what is taken over in one piece
    double nominalSkip;  // how far the input moves on in one pass
    int sampleRequired;  // the input that one pass needs
};

// Stretches sound in time and keeps its pitch: pieces of the input follow each other sooner or
// later than they did, each joined where the wave fits best. Unlike SoundTouch's own stretcher, the
// speed may change at an exact sample, and what lies before it gives exactly its length divided by
// its speed, so that sound and pictures stay in step along a curve.
//
// Samples are signed 16-bit and interleaved; counts are sample frames. One thread.
class VariantSpeedTDStretch {
public:
    VariantSpeedTDStretch();

    void setAudioParameters(int sampleRate, int channels);
    int getSampleRate() const { return parameters_.sampleRate; }
    int getChannels() const { return parameters_.channels; }

    // Holds for the samples put from now on.
    void setTempo(double tempo);
    void putSamples(const short* samples, unsigned frames);
    // Brings out what the rest of the input still owes. Samples put afterwards begin anew, at the
    // same speed.
    void eof();
    void clear();

    unsigned numSamples() const { return output_.numSamples(); }
    unsigned receiveSamples(short* samples, unsigned frames);

private:
    // A change of speed that waits until the sound before it has come out.
    struct SpeedSwitcher {
        unsigned begin;  // in sync_
        double newTempo;
        int outputLeft;  // still to be made at the old tempo
    };

    void feed(const short* samples, unsigned frames);
    void processSamples();
    void processOnce();
    int seekBestOverlapPosition();
    void adaptNorm();
    int overlap(const short* input, int frames);
    void switchIfDue();
    int owedAtEnd() const;
    void clearInput();

    TDStretchParameter parameters_{1, 44100, 2};
    FIFOSampleBuffer input_;
    FIFOSampleBuffer output_;
    FIFOSampleBuffer mid_;   // what followed the last sequence; the next one fades in over it
    FIFOSampleBuffer sync_;  // the input since the first switcher, to start over from
    std::vector<SpeedSwitcher> switchers_;
    duzevuzuve::SoundTail tail_;
    double skipFraction_ = 0;

    // Right shift that keeps correlations of loud sound in range; follows the level.
    int normBits_;
    double largestNorm_ = 0;
    double smoothedNorm_ = 0;
};

}  // namespace soundtouch
