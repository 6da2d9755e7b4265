#pragma once

#include <string>

#include "kestrom/media/speed/SoundOnset.h"
#include "kestrom/media/speed/VariantSpeedBase.h"
#include "kestrom/media/speed/VariantSpeedTDStretch.h"

namespace duzevuzuve {

// Plays signed 16-bit sound along a speed curve and keeps its pitch.
class VariantSpeedContext : public VariantSpeedBase {
public:
    explicit VariantSpeedContext(const std::string& curve) : VariantSpeedBase(curve) {}

protected:
    void onSetAudioParams() override { stretch_.setAudioParameters(sampleRate_, channels_); }
    void onSpeedChange(float speed) override { stretch_.setTempo(speed); }
    void onPutSamples(const uint8_t* data, int offset, int count) override;
    void onEOF() override { stretch_.eof(); }
    void onClear() override;
    int onReceiveSamples(AVFrame* frame) override;

    soundtouch::VariantSpeedTDStretch stretch_;

private:
    SoundOnset onset_;
};

}  // namespace duzevuzuve
