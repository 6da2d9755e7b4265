/*
 * Makes audio effects by type name and brings their settings up to date before each block.
 */
#include "kestrom/effects/AudioEffect.h"

#include "kestrom/effects/AudioVolumeEffect.h"

namespace duzevuzuve {

std::shared_ptr<AudioEffect> AudioEffect::CreateAudioEffect(std::weak_ptr<EffectHost> host,
                                                            const std::string& type) {
    if (type != "avoleffect") return nullptr;
    return std::make_shared<AudioVolumeEffect>(std::move(host));
}

bool AudioEffect::tickAudio(AudioCommRenderEnv& env, int64_t pts, int64_t duration) {
    // Settings and range are brought up to date first, because the test below depends on them. A
    // block counts when its start or its end is in the range, so one that straddles an edge is
    // processed too.
    checkEffectProps();
    checkRange(duration);
    return inRenderRange(pts) || inRenderRange(pts + env.blockDuration);
}

void* AudioEffect::QueryInterface(std::string_view id) {
    return id == "aeffect" ? this : AVCommonEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
