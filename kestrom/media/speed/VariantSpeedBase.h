#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/speed/VariantSpeedCalculator.h"

namespace duzevuzuve {

// Base of the processors that play sound along a speed curve: keeps track of where in the curve
// the samples are, so that a subclass only ever sees stretches of one speed. Samples are
// interleaved; counts are sample frames.
class VariantSpeedBase : public VariantSpeedCalculator {
public:
    explicit VariantSpeedBase(const std::string& curve) : VariantSpeedCalculator(curve) {
        buildSpeedMap();
    }

    void setAudioParameters(int sampleRate, int channels);
    // A new run of input begins at this time of the media.
    void seekToRawPtsUs(int64_t raw);

    void putSamples(const AVFrame* frame);  // null at the end of the input
    void putSamples(const uint8_t* data, int count);
    int receiveSamples(AVFrame* frame);  // returns the count, 0 when there are none for now
    int64_t receiveRealPtsUs() const;    // of the next sample to be received
    void clear() { onClear(); }

protected:
    virtual void onSetAudioParams() = 0;
    virtual void onSpeedChange(float speed) = 0;
    virtual void onPutSamples(const uint8_t* data, int offset, int count) = 0;
    virtual void onEOF() = 0;
    virtual void onClear() = 0;
    virtual int onReceiveSamples(AVFrame* frame) = 0;

    int sampleRate_ = 44100;
    int channels_ = 2;

private:
    struct SampleSpeed {
        int64_t end;  // the first sample after it
        float speed;
    };

    void onSetAdjustPoints() override { buildSpeedMap(); }
    void buildSpeedMap();
    int findSpeed(int64_t sample) const;
    void enter(int index);
    int64_t samplesIn(int64_t us) const { return us * sampleRate_ / 1000000; }

    std::vector<SampleSpeed> speedMap_;  // one entry for each range of the curve
    int current_ = -1;                   // the entry that the subclass works in

    // The run of input.
    int64_t rawStart_ = 0;  // us
    int64_t realStart_ = 0;
    int64_t samplesPut_ = 0;
    int64_t samplesReceived_ = 0;
};

}  // namespace duzevuzuve
