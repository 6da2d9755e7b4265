#pragma once

#include "kestrom/effects/AudioEffect.h"
#include "kestrom/effects/KeyFrameMapper.h"

namespace duzevuzuve {

// "avoleffect": a gain that follows the key frames of "volume" without steps.
class AudioVolumeEffect : public AudioEffect {
public:
    explicit AudioVolumeEffect(std::weak_ptr<EffectHost> host);

    void processAudio(AudioCommRenderEnv& env, AudioCustomRenderInfo& info) override;
    double getGain(int64_t pts) const override;

protected:
    bool onCheckProp(const std::string& name, const PropValue& value) override;

private:
    KeyFrameMapper<float> volume_;
};

}  // namespace duzevuzuve
