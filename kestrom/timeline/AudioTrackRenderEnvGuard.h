#pragma once

#include "kestrom/effects/AudioEffectManager.h"
#include "kestrom/timeline/AudioSourceMixer.h"

namespace duzevuzuve {

// While it lives, clips submit their sound to the mixer of one track; then that mixer is submitted
// to the one of the timeline.
class AudioTrackRenderEnvGuard {
public:
    AudioTrackRenderEnvGuard(AudioCommRenderEnv& env, uint32_t trackId)
        : env_(env), mixer_(env.mixer->getAudioTrack(trackId)) {
        env_.trackMixer = mixer_.get();
    }
    ~AudioTrackRenderEnvGuard() {
        env_.trackMixer = nullptr;
        env_.mixer->submitToMixer(std::move(mixer_));
    }
    AudioTrackRenderEnvGuard(const AudioTrackRenderEnvGuard&) = delete;
    AudioTrackRenderEnvGuard& operator=(const AudioTrackRenderEnvGuard&) = delete;

    // A track that was mixed before, while others weren't ready, keeps its block.
    bool wantsInput() const { return mixer_->wantsInput(); }

    // Mixes what the clips submitted and runs the effects over it.
    void processAudio(AudioCustomRenderInfo info, AudioEffectManager& effects) {
        if (mixer_->mixSources() != MixerStatus::kMixed) return;
        info.frame = mixer_->getMixedFrame();
        effects.processAudio(env_, info);
    }

private:
    AudioCommRenderEnv& env_;
    std::shared_ptr<AudioTrackMixer> mixer_;
};

}  // namespace duzevuzuve
