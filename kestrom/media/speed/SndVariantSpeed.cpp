/*
 * Sets up playing along a speed curve. One flag picks both the sample format and the processor
 * that is fed with it, so the two choices must change together. The processor needs the sample
 * rate to turn curve times into sample counts.
 */
#include "kestrom/media/speed/SndVariantSpeed.h"

#include "kestrom/media/speed/BQRVariantSpeedContext.h"
#include "kestrom/media/speed/VariantSpeedContext.h"

namespace duzevuzuve {
namespace {

std::unique_ptr<VariantSpeedBase> createSpeed(const std::string& curve, bool changePitch) {
    if (changePitch) return std::make_unique<BQRVariantSpeedContext>(curve);
    return std::make_unique<VariantSpeedContext>(curve);
}

}  // namespace

SndVariantSpeed::SndVariantSpeed(const std::string& curve, bool changePitch)
    : SndTouchProcessor(changePitch ? AV_SAMPLE_FMT_FLT : AV_SAMPLE_FMT_S16),
      speed_(createSpeed(curve, changePitch)) {}

void SndVariantSpeed::onSetAudioParameter(const AVSampleAttributes& processing) {
    speed_->setAudioParameters(processing.sampleRate, processing.channels);
}

}  // namespace duzevuzuve
