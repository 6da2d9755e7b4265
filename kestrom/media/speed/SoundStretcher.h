#pragma once

#include <soundtouch/FIFOSampleBuffer.h>
#include <soundtouch/SoundTouch.h>

#include "kestrom/media/speed/SoundOnset.h"
#include "kestrom/media/speed/SoundTail.h"

namespace duzevuzuve {

// SoundTouch that gives each loud sound when it is due and as much sound as it owes, at its level
// to the end. By itself it fades into silence there. Samples are interleaved, with 16 bits.
class SoundStretcher {
public:
    void setFormat(int sampleRate, int channels);
    void setPitchTempoRate(double pitch, double tempo, double rate);

    void put(const short* samples, int frames);
    void finish();  // brings out the rest; what follows begins anew
    void clear();

    soundtouch::FIFOSampleBuffer& ready() { return ready_; }  // what has come out
    int unprocessed() const { return int(touch_.numUnprocessedSamples()); }

private:
    void stretch(const short* samples, int frames);
    void take();

    soundtouch::SoundTouch touch_;
    soundtouch::FIFOSampleBuffer ready_;
    SoundTail tail_;
    SoundOnset onset_;
    double owed_ = 0;   // frames that are still to come out
    double speed_ = 1;  // frames in for each that comes out
    int sampleRate_ = 44100;
    int channels_ = 2;
};

}  // namespace duzevuzuve
