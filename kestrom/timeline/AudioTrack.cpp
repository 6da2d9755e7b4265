/*
 * Makes audio tracks, each with its effect manager created right after construction, and the audio
 * clips that refer back to them.
 */
#include "kestrom/timeline/AudioTrack.h"

#include "kestrom/timeline/AudioClip.h"

namespace duzevuzuve {

std::shared_ptr<AudioTrack> AudioTrack::CreateAudioTrack(std::weak_ptr<Timeline> timeline) {
    auto track = std::make_shared<AudioTrack>(std::move(timeline));
    track->createEffectMgr();
    return track;
}

std::shared_ptr<Clip> AudioTrack::createClip() {
    // The track must already be owned by a shared pointer here.
    return AudioClip::CreateAudioClip(timeline_, sharedFrom(this));
}

}  // namespace duzevuzuve
