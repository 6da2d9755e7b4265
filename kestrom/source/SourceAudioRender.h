#pragma once

#include <functional>
#include <memory>

#include "kestrom/core/AVSampleAttributes.h"
#include "kestrom/core/Snapshot.h"
#include "kestrom/media/clip/SourceAttributes.h"
#include "kestrom/media/clip/SourceAudioRenderTarget.h"
#include "kestrom/media/filter/VolumeAdjuster.h"
#include "kestrom/source/SoundSeam.h"
#include "kestrom/source/SourceStreamCommonRender.h"

namespace duzevuzuve {

// Delivers a source's sound in the timeline's format, with the clip's volume and fades.
class SourceAudioRender : public SourceStreamCommonRender {
public:
    // Audio thread: fills the target with the chunk that begins at a play point of the timeline.
    // The film may end before the clip does, at a time of the source: the clip fades out before.
    void updateAudioTargetWithFadeAndVolume(const PlayPoint& point, SourceAudioRenderTarget& target,
                                            int64_t filmEnd = kUnboundedEnd);
    // Audio thread, when effects have changed that chunk: where a clip was cut in two, lets the
    // second half begin as loud as the first one ended. `gain` is what the effects make of the
    // volume at a time of the source.
    void joinVolumes(const PlayPoint& point, SourceAudioRenderTarget& target,
                     const std::function<double(int64_t)>& gain);

    void setVolume(float volume);  // at least 0
    void setFadeDur(const AudioFadeAttribute& fade);
    // Ends of the clip where a neighbour plays on in the same media: there the sound doesn't break.
    struct Joins {
        std::shared_ptr<SoundSeam> start;
        std::shared_ptr<SoundSeam> end;
    };
    void setJoins(const Joins& joins) { joins_.set(joins); }
    Joins getJoins() const { return joins_.get(); }

    void setAudioSampleAttribute(const AVSampleAttributes& format);
    AVSampleAttributes getAudioSampleAttribute() const;

protected:
    virtual void updateAudioTarget(const PlayPoint& point, const PlayPoint& sourcePoint,
                                   SourceAudioRenderTarget& target) = 0;
    void onUpdateAttributeLocked(AttributeName name) override;

private:
    void updateFadeRangeLocked();
    AVTimeRange getFadeOutLocked(int64_t end) const;
    void adjustVolume(float volume, SourceAudioRenderTarget& target);

    Snapshot<Joins> joins_;
    float volume_ = 1.0F;
    AudioFadeAttribute fade_;
    AVSampleAttributes format_{AV_SAMPLE_FMT_FLT, 44100, 2};
    AVTimeRange fadeInRange_{0, 0};
    AVTimeRange fadeOutRange_{kUnboundedEnd, kUnboundedEnd};
    std::shared_ptr<VolumeAdjuster> volumeAdjuster_;  // only while the volume isn't 1
    AVFramePtr joinedStart_;  // where the last chunk begins the clip: as it was decoded
};

}  // namespace duzevuzuve
