#pragma once

#include "kestrom/effects/AVCommonEffectManager.h"
#include "kestrom/effects/AudioEffect.h"

namespace duzevuzuve {

// Effects that change the sound of a clip, a track or the timeline.
class AudioEffectManager : public AVCommonEffectManager {
public:
    using AVCommonEffectManager::AVCommonEffectManager;

    // Audio thread: runs the effects over the record's frame in place.
    void processAudio(AudioCommRenderEnv& env, AudioCustomRenderInfo& info);
    double getGain(int64_t pts) const;  // of all effects, as they were processed last
    void releaseRenderEffects() { releaseQueue(queue_); }

protected:
    std::shared_ptr<AVCommonEffect> createEffect(const std::string& type) override;

private:
    EffectQueue<AudioEffect> queue_;
};

}  // namespace duzevuzuve
