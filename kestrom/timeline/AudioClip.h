#pragma once

#include "kestrom/timeline/Clip.h"

namespace duzevuzuve {

// A clip of which only the sound is used, whatever the file holds.
class AudioClip : public Clip {
public:
    static std::shared_ptr<AudioClip> CreateAudioClip(std::weak_ptr<Timeline> timeline,
                                                      std::weak_ptr<Track> track);

private:
    AudioClip(std::weak_ptr<Timeline> timeline, std::weak_ptr<Track> track);
    AudioClip(const AudioClip& other) = default;

    std::shared_ptr<Clip> dupClip() const override;
};

}  // namespace duzevuzuve
