#pragma once

#include <memory>
#include <string>

#include "kestrom/media/speed/FIFOAudioBuffer.h"
#include "kestrom/media/speed/VariantSpeedBase.h"

namespace RubberBand {
class BQResampler;
}

namespace duzevuzuve {

// Plays float sound along a speed curve like a tape: the pitch follows the speed.
class BQRVariantSpeedContext : public VariantSpeedBase {
public:
    explicit BQRVariantSpeedContext(const std::string& curve);
    ~BQRVariantSpeedContext() override;

protected:
    void onSetAudioParams() override;
    void onSpeedChange(float speed) override { ratio_ = 1.0 / speed; }
    void onPutSamples(const uint8_t* data, int offset, int count) override;
    void onEOF() override;
    void onClear() override;
    int onReceiveSamples(AVFrame* frame) override;

private:
    void resample(const float* samples, int count, int room, bool final);

    std::unique_ptr<RubberBand::BQResampler> resampler_;
    double ratio_ = 1;
    FIFOAudioBuffer output_{sizeof(float)};  // what was made and not yet received
};

}  // namespace duzevuzuve
