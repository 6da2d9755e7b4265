/*
 * Makes audio effects by type name and, for each block, brings an effect's properties and range up
 * to date before telling whether the block touches that range.
 */
#include "kestrom/timeline/AudioEffect.h"

#include "kestrom/timeline/AudioSourceMixer.h"
#include "kestrom/timeline/AudioVolumeEffect.h"

namespace duzevuzuve {

std::shared_ptr<AudioEffect> AudioEffect::CreateAudioEffect(std::weak_ptr<Timeline> timeline,
                                                            const std::string& type) {
    // Any other type gives null, which callers have to check for.
    if (type != "avoleffect") return nullptr;
    return std::make_shared<AudioVolumeEffect>(std::move(timeline));
}

bool AudioEffect::tickAudio(AudioCommRenderEnv& env, int64_t pts, int64_t duration) {
    checkEffectProps();
    checkRange(duration);
    clearEnableChangeFlag();
    // Testing the end of the block as well catches an effect that begins in the middle of it.
    return inRenderRange(pts) || inRenderRange(pts + env.mixer->getOneMixDuration());
}

void* AudioEffect::QueryInterface(std::string_view id) {
    return id == "aeffect" ? this : AVCommonEffect::QueryInterface(id);
}

}  // namespace duzevuzuve
