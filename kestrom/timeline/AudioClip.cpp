/*
 * Makes audio clips, new or as copies, in two steps: construct, then create the effect manager,
 * which renderAudio() of the base uses without a check.
 */
#include "kestrom/timeline/AudioClip.h"

namespace duzevuzuve {

AudioClip::AudioClip(std::weak_ptr<Timeline> timeline, std::weak_ptr<Track> track)
    : Clip(std::move(timeline), std::move(track), kClipTypeAudio) {}

std::shared_ptr<AudioClip> AudioClip::CreateAudioClip(std::weak_ptr<Timeline> timeline,
                                                      std::weak_ptr<Track> track) {
    std::shared_ptr<AudioClip> clip(new AudioClip(std::move(timeline), std::move(track)));
    clip->createEffectMgr();
    return clip;
}

std::shared_ptr<Clip> AudioClip::dupClip() const {
    std::shared_ptr<AudioClip> copy(new AudioClip(*this));
    // Copying leaves the effects out, so the copy starts with a manager of its own.
    copy->createEffectMgr();
    return copy;
}

}  // namespace duzevuzuve
