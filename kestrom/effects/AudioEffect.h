#pragma once

#include "kestrom/effects/AVCommonEffect.h"
#include "kestrom/effects/AudioRenderInfo.h"

namespace duzevuzuve {

// Changes sound in place, block by block, on the audio thread.
class AudioEffect : public AVCommonEffect {
public:
    using AVCommonEffect::AVCommonEffect;

    // Null for an unknown type name.
    static std::shared_ptr<AudioEffect> CreateAudioEffect(std::weak_ptr<EffectHost> host,
                                                          const std::string& type);

    // Whether there are changed settings, which the next call takes over.
    bool isEdited() { return propsChanged() || rangeChanged() || isEnableChanged(); }
    // Takes over changed settings, and tells whether the effect acts on the block that starts at
    // pts, in the time of its owner. Comes before processAudio().
    bool tickAudio(AudioCommRenderEnv& env, int64_t pts, int64_t duration);
    virtual void processAudio(AudioCommRenderEnv& env, AudioCustomRenderInfo& info) = 0;
    // How much louder it makes the sound at that time of its owner.
    virtual double getGain(int64_t pts) const { return 1; }

    void* QueryInterface(std::string_view id) override;
};

}  // namespace duzevuzuve
