#pragma once

#include <memory>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/media/filter/AVStreamFilter.h"
#include "kestrom/media/speed/SndVoiceChanger.h"
#include "kestrom/media/speed/VoiceParameters.h"

namespace duzevuzuve {

// Lets voices be changed by FFmpeg's filters alone; counts for sources made afterwards.
void enableFFSoundChanger(bool enable);

// Keeps the filter that a clip's tone asks for, made anew only when it must be.
class VoiceChangeManager {
public:
    VoiceChangeManager();

    void updateFormat(const AVSampleAttributes& format);
    void updateParameter(const VoiceChangerParameter& tone, bool changePitch);
    void reset();  // the sound stays as it is

    // Null while there is nothing to change.
    const std::shared_ptr<AVStreamFilter>& getVoiceChangeFilter() const { return filter_; }

private:
    bool needChangePitch() const;
    void updateFilter();

    bool useFFmpeg_;
    VoiceChangerParameter tone_;
    bool changePitch_ = false;
    AVSampleAttributes format_{AV_SAMPLE_FMT_FLTP, 44100, 2};
    std::shared_ptr<AVStreamFilter> filter_;
    // The filter where it can take a new tone while it runs: a new one in its place would lose the
    // sound that is inside.
    std::shared_ptr<SndVoiceChanger> changer_;
};

}  // namespace duzevuzuve
