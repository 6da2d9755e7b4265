#pragma once

#include "kestrom/timeline/Track.h"

namespace duzevuzuve {

// A track of sound alone. Its length never changes the timeline's while there is a video track.
class AudioTrack : public Track {
public:
    using Track::Track;

    static std::shared_ptr<AudioTrack> CreateAudioTrack(std::weak_ptr<Timeline> timeline);

protected:
    std::shared_ptr<Clip> createClip() override;
};

}  // namespace duzevuzuve
