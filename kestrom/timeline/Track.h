#pragma once

#include <atomic>
#include <memory>
#include <shared_mutex>
#include <string>
#include <vector>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/UniqueIdHelper.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/effects/AVCommmonTransition.h"
#include "kestrom/effects/AudioEffectManager.h"
#include "kestrom/timeline/Clip.h"
#include "kestrom/timeline/RenderSnapshot.h"

namespace duzevuzuve {

class VideoTrack;

// An ordered list of clips, laid out one after the other. Neighbours overlap by the length of the
// transition between them:
//
//     [ clip 0         |~~~~~]
//                      [~~~~~| clip 1       |~~]
//                                           [~~| clip 2    ]
//
// Any thread may edit a track; each edit lays the clips out again and tells the timeline the new
// length. Render threads work on copies of the list. Times are microseconds, those of clips counted
// from the track's in point.
//
// Locks are taken in the order timeline, track, transition manager, clip.
class Track : public virtual multi_inherit_enable_shared_from_this,
              public KGL::UniqueIdHelper<Track> {
public:
    explicit Track(std::weak_ptr<Timeline> timeline);
    virtual ~Track();

    std::shared_ptr<Timeline> getTimeline() const { return timeline_.lock(); }
    // The position among the timeline's tracks of the same kind.
    int getIndex() const { return index_; }
    void setIndex(int index) { index_ = index; }

    // In the drawings, a, b, c are clips and positions count from 0. Edits that can't be made, for
    // example because there is no such clip, return false and change nothing.

    // insertClip(x, 1):      [a][b][c]  ->  [a][x][b][c]
    // A negative position, or one past the end, appends.
    void insertClip(std::shared_ptr<Clip> clip, int index);
    // The same with a new clip that plays the file between the trim points, in the media's own
    // time; a negative trimOut is the file's end.
    std::shared_ptr<Clip> insertClip(const std::string& path, int index, int64_t trimIn = 0,
                                     int64_t trimOut = -1);
    // splitClip(1, t):       [a][====b====~][c]  ->  [a][=b=][=b'=~][c]
    // t counts from the clip's start. The transition before c stays there.
    bool splitClip(int index, int64_t t);
    // removeClip(1):         [a][b][c]  ->  [a][c]
    bool removeClip(int index);
    bool removeClipByClipUUID(uint32_t id);
    // removeAllClips():      [a][b][c]  ->
    void removeAllClips();
    // moveClip(0, 2):        [a][b][c]  ->  [b][c][a]
    // A negative target, or one past the end, is the last position.
    bool moveClip(int from, int to);
    // switchTwoClips(0, 2):  [a][b][c]  ->  [c][b][a]
    bool switchTwoClips(int a, int b);
    // Lays out the clips from that position on. Clips and transitions call it when their length
    // changed; never with their own lock held.
    void reArrangeClipInoutPoint(int first = 0);

    int getClipCount() const;
    std::shared_ptr<Clip> getClipByIndex(int index) const;
    uint32_t getClipUUidByIndex(int index) const;  // 0 when there is none
    // The first clip at a time of the timeline; past the end, the clip that ends the track.
    std::shared_ptr<Clip> getClipByTimelinePosition(int64_t pos) const;

    // Of the first clip that begins within the timeline and whose file can't be played.
    std::string findMediaError(int64_t timelineDuration) const;

    // The place on the timeline. An out point fixes the track's length whatever its clips say.
    void setTimelineInPoint(int64_t in);
    void setTimelineOutPoint(int64_t out);
    AVTimeRange getTimelineRange() const;
    // Where the track ends on the timeline by its own length. Of a loop without an end one round
    // counts.
    int64_t getTimelineEnd() const;
    // The length that lies within the timeline.
    int64_t getDuration() const;

    // For all clips that have no volume or fades of their own.
    void setVolume(double volume);
    void setFadeDuration(const AudioFadeAttribute& fade);
    double getVolume() const;
    AudioFadeAttribute getFadeDuration() const;

    // Control thread. The period's start is in timeline time.
    void seek(const PlayPeriod& period, bool preview);
    void stopAllDec();

    // Audio thread. The record carries the timeline's time and length.
    void renderAudio(AudioCommRenderEnv& env, const AudioCustomRenderInfo& info);
    void stopAudioRender();

    std::shared_ptr<AudioEffectManager> getAudioEffectMgr() const { return audioEffects_; }
    virtual VideoTrack* QueryVideoTrack() { return nullptr; }
    void dumpInfo() const;

protected:
    // Second half of the construction, when shared pointers to the track exist.
    virtual void createEffectMgr();
    virtual std::shared_ptr<Clip> createClip() = 0;

    // Gives the clips their ranges, from a position on, and returns where the last one ends.
    virtual int64_t updateClipTrackRangeLocked(int first);
    // A clip has left the list, or a second half has joined it; the lock is still held.
    virtual void onRemovedClipLocked(Clip& clip) {}
    virtual void onSplitClipLocked(Clip& first, const std::shared_ptr<Clip>& second) {}
    // The transition after a clip, and where the layout put it.
    virtual TransitionInfo getTransitionInfo(uint32_t clipId) const { return {0}; }
    virtual void setTransitionRange(uint32_t clipId, int64_t start, int64_t end) {}
    virtual void onSeek(const PlayPeriod& period, bool preview) {}
    virtual void onStopAllDec() {}
    // The track's place, cut at the timeline's end as last seen by a render thread.
    AVTimeRange getEffectiveRange() const;
    void checkMaxEnd(int64_t timelineDuration);

    const std::weak_ptr<Timeline> timeline_;
    mutable std::shared_mutex mutex_;  // guards the members below
    SharedList<Clip> clips_;
    int64_t duration_ = 0;  // whatever the timeline's is

private:
    static constexpr int kUnchanged = -1;

    // What the layout of a clip depends on from the clips before it.
    struct LayoutState {
        int64_t cursor = 0;
        TransitionInfo previous{0};
        int64_t longest = 0;
    };

    // Runs a change of the list, which returns the first position that it touched or kUnchanged.
    template <class Change>
    bool edit(Change change);
    template <class Change>
    void setTimelineRange(Change change);
    void updateTrackDurationLocked(int64_t clipsEnd);
    void reportDurationChanged();
    void layoutClipLocked(Clip& clip, bool last, LayoutState& state);
    bool hasClipLocked(int index) const { return index >= 0 && index < int(clips_.items.size()); }

    std::atomic<int> index_ = -1;
    AVTimeRange timelineRange_;
    AVLossyTimeRange effectiveRange_;
    double volume_ = 1;
    AudioFadeAttribute fade_;
    std::vector<LayoutState> layout_{LayoutState()};  // before each clip, and after the last one

    RenderSnapshot<Clip> audioClips_;  // the audio thread's
    std::shared_ptr<AudioEffectManager> audioEffects_;
};

}  // namespace duzevuzuve
