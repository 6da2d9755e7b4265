/*
 * Splits incoming sound where the speed changes. The curve's ranges become a map of sample
 * positions, and putSamples() walks through it, telling the subclass of a new speed before it gets
 * the samples. Positions count from the last seek, separately for input and output.
 */
#include "kestrom/media/speed/VariantSpeedBase.h"

#include <algorithm>
#include <limits>

namespace duzevuzuve {

void VariantSpeedBase::buildSpeedMap() {
    constexpr int64_t kOpen = std::numeric_limits<int64_t>::max();
    speedMap_.clear();
    for (const VariantSpeedDiscreteRange& range : ranges()) {
        // The open end is kept as it is, since converting it to samples would overflow.
        speedMap_.push_back({range.rawEnd == kOpen ? kOpen : samplesIn(range.rawEnd), range.speed});
    }
    // No entry is current now, so the next samples announce their speed even if it is the same.
    current_ = -1;
}

void VariantSpeedBase::setAudioParameters(int sampleRate, int channels) {
    if (sampleRate == sampleRate_ && channels == channels_) return;
    sampleRate_ = sampleRate;
    channels_ = channels;
    // The map counts in samples, so it must be built after the new rate is set.
    buildSpeedMap();
    onSetAudioParams();
}

void VariantSpeedBase::seekToRawPtsUs(int64_t raw) {
    rawStart_ = std::max<int64_t>(raw, 0);
    realStart_ = getRealPtsUs(rawStart_);
    samplesPut_ = samplesReceived_ = 0;
    // Old sound is dropped before the new speed is announced.
    onClear();
    enter(findSpeed(samplesIn(rawStart_)));
}

void VariantSpeedBase::putSamples(const AVFrame* frame) {
    if (frame)
        putSamples(frame->data[0], frame->nb_samples);
    else
        onEOF();
}

void VariantSpeedBase::putSamples(const uint8_t* data, int count) {
    for (int offset = 0; offset < count;) {
        const int64_t position = samplesIn(rawStart_) + samplesPut_;
        const int index = findSpeed(position);
        if (index != current_) enter(index);
        // findSpeed() returns an entry that ends after the position, so a run has at least one
        // frame. With 100 frames left in the entry, 1024 are passed on as 100 and 924.
        const int run =
            static_cast<int>(std::min<int64_t>(speedMap_[index].end - position, count - offset));
        onPutSamples(data, offset, run);
        samplesPut_ += run;
        offset += run;
    }
}

int VariantSpeedBase::receiveSamples(AVFrame* frame) {
    const int count = onReceiveSamples(frame);
    samplesReceived_ += count;
    return count;
}

int64_t VariantSpeedBase::receiveRealPtsUs() const {
    // Output is already in real time, so the curve plays no part: 22050 frames at 44100 Hz are 0.5
    // s.
    return realStart_ + samplesReceived_ * 1000000 / sampleRate_;
}

// The last entry is open, so there always is one.
int VariantSpeedBase::findSpeed(int64_t sample) const {
    const auto found = std::upper_bound(
        speedMap_.begin(), speedMap_.end() - 1, sample,
        [](int64_t position, const SampleSpeed& entry) { return position < entry.end; });
    return static_cast<int>(found - speedMap_.begin());
}

void VariantSpeedBase::enter(int index) {
    current_ = index;
    onSpeedChange(speedMap_[index].speed);
}

}  // namespace duzevuzuve
