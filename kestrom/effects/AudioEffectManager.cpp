/*
 * Runs the audio effects one after another over a block in place, from a queue that is refreshed
 * at the start of each block. getGain() multiplies over that same queue.
 */
#include "kestrom/effects/AudioEffectManager.h"

namespace duzevuzuve {

std::shared_ptr<AVCommonEffect> AudioEffectManager::createEffect(const std::string& type) {
    auto effect = AudioEffect::CreateAudioEffect(host_, type);
    if (effect) setEffectOwner(*effect);
    return effect;
}

void AudioEffectManager::processAudio(AudioCommRenderEnv& env, AudioCustomRenderInfo& info) {
    // Both are read before refreshQueue(), which sets the version. The first block ever fills the
    // queue without counting as an edit.
    const bool plays = queue_.version.has_value();
    bool edited = isStale(queue_);
    stopAbandoned(refreshQueue(queue_, "aeffect"));
    for (auto& entry : queue_.entries) {
        // Has to come before tickAudio(), which takes the changes over. tickAudio() in turn is
        // asked before isEnabled(), so a disabled effect keeps up with its settings.
        edited |= entry.as->isEdited();
        if (entry.as->tickAudio(env, info.pts, info.duration) && entry.as->isEnabled())
            entry.as->processAudio(env, info);
    }
    if (plays && edited) env.states->countSoundEdit();
}

double AudioEffectManager::getGain(int64_t pts) const {
    double gain = 1;
    for (const auto& entry : queue_.entries)
        if (entry.as->isEnabled()) gain *= entry.as->getGain(pts);
    return gain;
}

}  // namespace duzevuzuve
