/*
 * Cuts the input at loud onsets, stretches each piece on its own and keeps account of how many
 * frames are due. Input raises owed_, output lowers it, and finish() settles the difference by
 * feeding the tail or trimming the surplus.
 */
#include "kestrom/media/speed/SoundStretcher.h"

#include <algorithm>
#include <cmath>

namespace duzevuzuve {

void SoundStretcher::setFormat(int sampleRate, int channels) {
    sampleRate_ = sampleRate;
    channels_ = channels;
    touch_.setSampleRate(sampleRate);
    touch_.setChannels(channels);
    ready_.setChannels(channels);
}

void SoundStretcher::setPitchTempoRate(double pitch, double tempo, double rate) {
    speed_ = tempo * rate;
    touch_.setPitch(pitch);
    touch_.setTempo(tempo);
    touch_.setRate(rate);
}

void SoundStretcher::put(const short* samples, int frames) {
    while (frames > 0) {
        const int run = onset_.framesBefore(samples, frames, channels_, sampleRate_);
        stretch(samples, run);
        samples += run * channels_;
        frames -= run;
        // A run may be 0 frames long. The loop still gets on, since the detector has just reset
        // itself and can't report the same onset again at once.
        if (frames > 0) finish();
    }
}

void SoundStretcher::stretch(const short* samples, int frames) {
    touch_.putSamples(samples, unsigned(frames));
    tail_.put(samples, frames, channels_, sampleRate_);
    // Pitch leaves the length alone: 4800 frames at tempo 2 and rate 1 add 2400.
    owed_ += frames / speed_;
    take();
}

void SoundStretcher::take() {
    owed_ -= touch_.numSamples();
    ready_.moveSamples(touch_);
}

void SoundStretcher::finish() {
    while (owed_ >= 0.5) {
        const std::vector<short> more = tail_.more();
        if (more.empty()) break;
        touch_.putSamples(more.data(), unsigned(more.size()) / channels_);
        take();
    }
    // The fraction of a sample stays owed, or a film with many pauses would get shorter.
    const long tooMany = std::max(std::lround(-owed_), 0L);
    // With -3.2 owed, 3 frames are cut off and -0.2 is carried over.
    ready_.adjustAmountOfSamples(ready_.numSamples() - unsigned(tooMany));
    owed_ += double(tooMany);
    touch_.clear();
}

void SoundStretcher::clear() {
    touch_.clear();
    ready_.clear();
    tail_.clear();
    onset_.clear();
    owed_ = 0;
}

}  // namespace duzevuzuve
