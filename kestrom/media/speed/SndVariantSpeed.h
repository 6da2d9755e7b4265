#pragma once

#include <memory>
#include <string>

#include "kestrom/media/speed/SndTouchProcessor.h"
#include "kestrom/media/speed/VariantSpeedBase.h"

namespace duzevuzuve {

// Plays sound along a speed curve. Times are microseconds.
class SndVariantSpeed : public SndTouchProcessor {
public:
    // With changePitch the pitch follows the speed, like a tape's.
    SndVariantSpeed(const std::string& curve, bool changePitch);

    // After a seek: the next frame pushed lies at this time of the media.
    void seekToRawPtsUs(int64_t raw) { speed_->seekToRawPtsUs(raw); }
    // When the next sample to be received is played.
    int64_t receivedRealPtsUs() const { return speed_->receiveRealPtsUs(); }

protected:
    void onSetAudioParameter(const AVSampleAttributes& processing) override;
    void onPutSndTouch(const AVFrame* frame) override { speed_->putSamples(frame); }
    int onRecvSndTouch(AVFrame* frame) override { return speed_->receiveSamples(frame); }
    void onFlushSndTouch() override { speed_->clear(); }

private:
    const std::unique_ptr<VariantSpeedBase> speed_;
};

}  // namespace duzevuzuve
