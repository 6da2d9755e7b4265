/*
 * Multiplies the samples of a block by a volume that runs in a straight line between the key frame
 * values at the block's two ends.
 */
#include "kestrom/effects/AudioVolumeEffect.h"

#include <cmath>

#include "kestrom/core/GainRamp.h"

namespace duzevuzuve {

AudioVolumeEffect::AudioVolumeEffect(std::weak_ptr<EffectHost> host)
    : AudioEffect(std::move(host)) {
    desc.name = "avoleffect";
    desc.addProp("volume", 1.0, 0.0, 10.0);
    volume_.setValue(-1, 1);
}

bool AudioVolumeEffect::onCheckProp(const std::string& name, const PropValue& value) {
    if (name != "volume") return false;
    propValueToKeyFrameMapper(value, volume_);
    return true;
}

void AudioVolumeEffect::processAudio(AudioCommRenderEnv& env, AudioCustomRenderInfo& info) {
    if (!info.frame || info.frame->nb_samples < 1) return;
    int64_t t = getEffectTime(info.pts);
    double first = volume_.linear(t);
    // This is also the start of the next block, so the gain carries on there without a step.
    double last = volume_.linear(t + env.blockDuration);
    auto isOne = [](double volume) {
        return std::abs(volume - 1) <= std::min(std::abs(volume), 1.0) * 1e-5;
    };
    // Leaves the samples untouched where the gain is 1 at both ends, within a relative 0.00001.
    if (isOne(first) && isOne(last)) return;

    const auto& format = env.format;
    auto ramp = getRampFunction(format.format);
    if (!ramp) return;
    // The gain only ever grows along a ramp, so a falling one starts at its end.
    int samples = info.frame->nb_samples;
    bool forward = last >= first;
    // A fall from 1.0 to 0.5 over 1000 samples gives a gain of 0.5, a step of 0.0005 and forward
    // false.
    double gain = std::min(first, last);
    ramp(info.frame->extended_data, 0, samples, format.channels, forward,
         std::abs(last - first) / samples, &gain);
}

double AudioVolumeEffect::getGain(int64_t pts) const {
    // Outside its range the effect doesn't act, and 1 leaves the manager's product as it is.
    return inRenderRange(pts) ? volume_.linear(getEffectTime(pts)) : 1;
}

}  // namespace duzevuzuve
