#include "kestrom/media/speed/VariantSpeedTDStretch.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "kestrom/core/Assert.h"

namespace soundtouch {
namespace {

constexpr int kOverlapMs = 8;

// The exponent of the nearest power of two, as far as a cross-fade may use it.
int overlapBits(double frames) {
    return std::clamp(int(std::log2(frames) + 0.5), 4, 10);
}

const short* at(FIFOSampleBuffer& buffer, int frame) {
    return buffer.ptrBegin() + frame * buffer.getChannels();
}

}  // namespace

TDStretchParameter::TDStretchParameter(double tempo, int sampleRate, int channels)
    : tempo(tempo), sampleRate(sampleRate), channels(channels) {
    // Slow sound takes longer pieces, fast sound must not skip whole syllables.
    const int sequenceMs = int(std::clamp(150 - 50 * tempo, 50.0, 125.0) + 0.5);
    const int seekMs = int(std::clamp(85 / 3.0 - 20 / 3.0 * tempo, 15.0, 25.0) + 0.5);
    overlapLength = 1 << overlapBits(kOverlapMs * sampleRate / 1000.0);
    seekLength = sampleRate * seekMs / 1000;
    sequenceLength = std::max(sampleRate * sequenceMs / 1000, 2 * overlapLength);
    nominalSkip = tempo * (sequenceLength - overlapLength);
    sampleRequired = seekLength + std::max(sequenceLength, overlapLength + int(nominalSkip + 0.5));
}

VariantSpeedTDStretch::VariantSpeedTDStretch() {
    setAudioParameters(parameters_.sampleRate, parameters_.channels);
}

void VariantSpeedTDStretch::setAudioParameters(int sampleRate, int channels) {
    KESTROM_ASSERT(channels > 0);
    parameters_ = {parameters_.tempo, sampleRate, channels};
    normBits_ = overlapBits(parameters_.overlapLength) - 1;
    for (FIFOSampleBuffer* buffer : {&input_, &output_, &mid_, &sync_})
        buffer->setChannels(channels);
}

void VariantSpeedTDStretch::setTempo(double tempo) {
    const double last = switchers_.empty() ? parameters_.tempo : switchers_.back().newTempo;
    if (std::abs(tempo - last) < 1e-10) return;
    if (switchers_.empty()) sync_.clear();
    const unsigned begin = sync_.numSamples();
    const unsigned pending =
        switchers_.empty() ? input_.numSamples() : begin - switchers_.back().begin;
    switchers_.push_back({begin, tempo, int(pending / last)});
    switchIfDue();
    processSamples();
}

void VariantSpeedTDStretch::putSamples(const short* samples, unsigned frames) {
    tail_.put(samples, int(frames), parameters_.channels, parameters_.sampleRate);
    feed(samples, frames);
}

void VariantSpeedTDStretch::feed(const short* samples, unsigned frames) {
    if (!switchers_.empty()) sync_.putSamples(samples, frames);
    input_.putSamples(samples, frames);
    processSamples();
}

void VariantSpeedTDStretch::processSamples() {
    while (int(input_.numSamples()) >= parameters_.sampleRequired) processOnce();
}

// | input: ....[offset: overlap | copied as it is | overlap]....
//                   + mid_                           = the next mid_
void VariantSpeedTDStretch::processOnce() {
    const int overlapLength = parameters_.overlapLength;
    const int wanted = parameters_.sequenceLength - overlapLength;
    const int allowed =
        switchers_.empty() ? wanted : std::min(wanted, switchers_.front().outputLeft);
    const int offset = seekBestOverlapPosition();
    const int faded = overlap(at(input_, offset), std::min(overlapLength, allowed));
    const int copied = allowed - faded;
    output_.putSamples(at(input_, offset + faded), copied);
    mid_.clear();
    mid_.putSamples(at(input_, offset + faded + copied), overlapLength);

    skipFraction_ += parameters_.nominalSkip;
    input_.receiveSamples(unsigned(skipFraction_));
    skipFraction_ -= unsigned(skipFraction_);

    if (!switchers_.empty()) {
        switchers_.front().outputLeft -= faded + copied;
        switchIfDue();
    }
}

// Starts over from where the speed changed, once everything before it is out.
void VariantSpeedTDStretch::switchIfDue() {
    while (!switchers_.empty() && switchers_.front().outputLeft <= 0) {
        const SpeedSwitcher switcher = switchers_.front();
        switchers_.erase(switchers_.begin());
        const unsigned next = switchers_.empty() ? sync_.numSamples() : switchers_.front().begin;
        parameters_ = {switcher.newTempo, parameters_.sampleRate, parameters_.channels};
        input_.clear();
        input_.putSamples(at(sync_, switcher.begin), sync_.numSamples() - switcher.begin);
        sync_.receiveSamples(next);
        for (SpeedSwitcher& later : switchers_) later.begin -= next;
    }
}

// Where in the seek window the input continues mid_ best, by normalised cross-correlation.
int VariantSpeedTDStretch::seekBestOverlapPosition() {
    if (mid_.isEmpty()) return 0;
    const int channels = parameters_.channels;
    const int frames = std::min<int>(parameters_.overlapLength, mid_.numSamples());
    const bool whole = frames == parameters_.overlapLength;
    const int shift = whole ? normBits_ : overlapBits(frames) - 1;
    const int samples = frames * channels;
    const short* in = input_.ptrBegin();
    const short* reference = mid_.ptrBegin();

    const auto energy = [&](const short* from, int count) {
        int64_t sum = 0;
        for (int i = 0; i < count; ++i) sum += (from[i] * from[i]) >> shift;
        return sum;
    };
    int64_t norm = energy(in, samples);
    const auto correlate = [&](const short* from) {
        int64_t sum = 0;
        for (int i = 0; i < samples; ++i) sum += (from[i] * reference[i]) >> shift;
        largestNorm_ = std::max(largestNorm_, double(norm));
        return sum / std::sqrt(norm ? double(norm) : 1.0);
    };

    int best = 0;
    double bestScore = correlate(in);
    for (int i = 1; i < parameters_.seekLength; ++i) {
        const short* from = in + i * channels;
        norm += energy(from + samples - channels, channels) - energy(from - channels, channels);
        // The middle of the window is slightly preferred.
        const double t = double(2 * i - parameters_.seekLength) / parameters_.seekLength;
        const double score = (correlate(from) + 0.1) * (1 - 0.25 * t * t);
        if (score > bestScore) {
            bestScore = score;
            best = i;
        }
    }
    if (whole) adaptNorm();
    return best;
}

void VariantSpeedTDStretch::adaptNorm() {
    if (largestNorm_ > 1000 || smoothedNorm_ > 40000000) {
        smoothedNorm_ = 0.9 * smoothedNorm_ + 0.1 * largestNorm_;
        if (largestNorm_ > 800000000 && normBits_ <= 15)
            normBits_ += largestNorm_ > 1600000000 ? 2 : 1;
        else if (smoothedNorm_ < 1000000 && normBits_ > 0)
            --normBits_;
    }
    largestNorm_ = 0;
}

// Fades from mid_ to the input, or in from silence at the start; returns the frames written.
int VariantSpeedTDStretch::overlap(const short* input, int frames) {
    const int channels = parameters_.channels;
    const short* mid = mid_.isEmpty() ? nullptr : mid_.ptrBegin();
    if (mid) frames = std::min<int>(frames, mid_.numSamples());
    short* out = output_.ptrEnd(frames);
    for (int i = 0; i < frames; ++i) {
        for (int sample = i * channels; sample < (i + 1) * channels; ++sample) {
            const int before = mid ? mid[sample] * (frames - i) : 0;
            out[sample] = short((input[sample] * i + before) / frames);
        }
    }
    output_.putSamples(unsigned(frames));
    return frames;
}

int VariantSpeedTDStretch::owedAtEnd() const {
    if (switchers_.empty()) return int(input_.numSamples() / parameters_.tempo);
    double owed = 0;
    for (const SpeedSwitcher& switcher : switchers_) owed += switcher.outputLeft;
    const SpeedSwitcher& last = switchers_.back();
    return int(owed + (sync_.numSamples() - last.begin) / last.newTempo);
}

void VariantSpeedTDStretch::eof() {
    const double tempo = switchers_.empty() ? parameters_.tempo : switchers_.back().newTempo;
    const unsigned expected = output_.numSamples() + owedAtEnd();
    while (output_.numSamples() < expected) {
        const std::vector<short> more = tail_.more();
        feed(more.data(), unsigned(more.size()) / parameters_.channels);
    }
    output_.adjustAmountOfSamples(expected);
    clearInput();
    parameters_ = {tempo, parameters_.sampleRate, parameters_.channels};
}

void VariantSpeedTDStretch::clearInput() {
    for (FIFOSampleBuffer* buffer : {&input_, &mid_, &sync_}) buffer->clear();
    switchers_.clear();
    skipFraction_ = 0;
}

void VariantSpeedTDStretch::clear() {
    clearInput();
    tail_.clear();
    output_.clear();
}

unsigned VariantSpeedTDStretch::receiveSamples(short* samples, unsigned frames) {
    return output_.receiveSamples(samples, frames);
}

}  // namespace soundtouch
