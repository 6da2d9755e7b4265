#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <shared_mutex>
#include <string>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/UniqueIdHelper.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/effects/AudioEffectManager.h"
#include "kestrom/source/ChangeableMediaSource.h"

namespace duzevuzuve {

class Timeline;
class Track;
class VideoClip;

enum ClipType { kClipTypeAudio = 0, kClipTypeStandardVideo = 1, kClipTypeCamera = 2 };

// Stands for the endless media of a camera and leaves room for additions.
inline constexpr int64_t kCameraDuration = (int64_t{1} << 56) - 1;

// One piece of media on a track. Times are microseconds.
//
//     track time   0 . . . . in |=== clip =========================| out
//     clip time                 0 |head|====== media plays ===|tail|
//     source time                      0 . . . . . . . . . . .
//
// Head and tail make room for the transitions to the neighbours. Any thread may edit a clip; what
// changes its length makes the track lay out its clips again.
class Clip : public virtual multi_inherit_enable_shared_from_this,
             public KGL::UniqueIdHelper<Clip> {
public:
    virtual ~Clip();

    ClipType getType() const { return type_; }
    std::shared_ptr<Timeline> getTimeline() const { return timeline_.lock(); }
    std::shared_ptr<Track> getTrack() const { return track_.lock(); }
    void removeFromParent();

    // The position in the track's list, kept by the track; -1 outside of one.
    int getIndex() const { return index_; }
    void setIndex(int index) { index_ = index; }

    // The media and how it plays. A camera clip has none: there these do nothing. With report
    // false the track isn't told; for callers that make several changes at once.
    void setFilePath(const std::string& path, bool report = true);
    void setTrimPoint(int64_t in, int64_t out, bool report = true);  // in the media's own time
    void setTrimInPoint(int64_t in, bool report = true);
    void setTrimOutPoint(int64_t out, bool report = true);
    void setSpeed(double speed, bool report = true);
    void setVariableSpeed(const std::string& curve, bool report = true);
    void setTone(const VoiceChangerParameter& tone, bool report = true);
    void setChangePitch(bool change);
    void setLoop(bool loop, bool report = true);  // audio clips only
    ChangeableMediaSource& getMediaSource() { return source_; }
    const ChangeableMediaSource& getMediaSource() const { return source_; }
    virtual bool isStillImage() const { return false; }

    // What the user set (custom) stays when the track sets its own values.
    void setVolume(float volume, bool custom);
    void setFadeDuration(const AudioFadeAttribute& fade, bool custom);
    void disableCustomVolume();
    void disableCustomFadeDuration();

    // The place on the track. The same holds for custom here, for each end of the range. An open
    // end stands for none: the track sets it.
    void setTrackInPoint(int64_t in, bool custom);  // keeps the length
    void setTrackOutPoint(int64_t out, bool custom);
    void setTrackDuration(int64_t duration, bool custom);
    void setTrackRange(int64_t in, int64_t out, bool custom);
    void shiftTrackRange(int64_t offset, bool custom);
    void moveToTrackRange(int64_t in, bool custom);  // keeps the length
    void disableCustomTrackRange();
    void setMinDuration(int64_t duration);
    // Both ends may be limited to the track's length.
    AVTimeRange getTrackRange(bool limitInTrackDur = false) const;
    bool hasCustomInPoint() const;
    bool hasCustomOutPoint() const;
    int64_t getMinDuration() const;

    // Set by the track's layout. The playing range is where the media plays, in clip time; the
    // track clip range is what the clip doesn't share with a neighbour's transition.
    void setPlayingPoint(int64_t start, int64_t end);
    void setTrackClipRange(int64_t start, int64_t end);
    AVTimeRange getPlayingRange(bool limitInTrackDur = false) const;  // in track time
    AVTimeRange getTrackClipRange() const;                            // in track time

    // Whether this clip plays on in the media of the one before it, as if they were one clip; and
    // what the layout found out about the clip's two ends: that one, or null, and the next clip.
    bool goesOnFrom(const Clip& before) const;
    void setSoundJoins(const Clip* before, bool atEnd);

    // The length that the clip needs before transitions are added.
    int64_t getWorkDuration() const;
    bool couldLoopToEndOfTimeline() const;

    // Negative times, before the clip, are the same in both.
    int64_t clipTimeToSourceTime(int64_t t) const;
    int64_t sourceTimeToClipTime(int64_t t) const;
    int64_t clipTimeToMediaTime(int64_t t) const;  // in the file

    // Ends this clip at t, in clip time, and returns a new one that goes on from there. The first
    // keeps the fade-in, the second gets the fade-out and what is left of a length that was set.
    // The other settings are the same in both, but the new clip has no effects:
    //     [/======= this =======\]   ->   [/= this ==][== new =\]
    // Null, and nothing changed, for still images, loops and cameras, and when a part would play
    // less than 0.1 s or be shorter than its transition.
    std::shared_ptr<Clip> split(int64_t t);

    // Control thread. The period's start is in track time.
    void seek(const PlayPeriod& period, bool preview);
    void stopDec();

    // Audio thread. The record's time is in track time.
    void renderAudio(AudioCommRenderEnv& env, const AudioCustomRenderInfo& info);
    void stopAudioRender() { audioEffects_->releaseRenderEffects(); }

    std::shared_ptr<AudioEffectManager> getAudioEffectMgr() const { return audioEffects_; }
    virtual VideoClip* QueryVideoClip() { return nullptr; }
    void dumpInfo() const;

protected:
    Clip(std::weak_ptr<Timeline> timeline, std::weak_ptr<Track> track, ClipType type);
    // A copy of the settings, without media.
    Clip(const Clip& other);

    // Second half of the construction, when shared pointers to the clip exist.
    virtual void createEffectMgr();

    virtual void onSetFilePath() {}
    virtual std::shared_ptr<Clip> dupClip() const = 0;
    virtual void onSeek(const PlayPeriod& period, bool preview) {}
    virtual void onStopDec() {}
    virtual void onUpdateTrackClipRange(const AVTimeRange& inClipTime) {}

    // The play point of a moment of the clip as its source sees it: its period begins where the
    // timeline's does, so that it shows whether the clip has moved.
    PlayPoint toSourcePoint(const PlayPoint& point, int64_t clipTime) const;
    void reportDurationChanged();

private:
    bool hasMedia() const { return type_ != kClipTypeCamera; }
    template <class Change>
    void changeMedia(bool report, Change change);
    bool openMedia(const std::string& path);
    // Applies a change of the track range that answers whether it was made.
    template <class Change>
    void changeTrackRange(bool custom, Change change);
    void updateSourceParentRangeLocked();
    AVTimeRange getTrimRange() const;

    const ClipType type_;
    const std::weak_ptr<Timeline> timeline_;
    const std::weak_ptr<Track> track_;
    std::atomic<int> index_ = -1;

    mutable std::shared_mutex mutex_;  // guards the members below, not the source
    AVTimeRangeMgr trackRange_;
    AVTimeRange trackClipRange_;
    AVTimeRange playingRange_;  // in clip time
    int64_t minDuration_ = 0;
    bool customVolume_ = false;
    bool customFade_ = false;

    ChangeableMediaSource source_;
    const std::shared_ptr<SoundSeam> seamAtEnd_ = std::make_shared<SoundSeam>();
    std::shared_ptr<AudioEffectManager> audioEffects_;
};

}  // namespace duzevuzuve
