#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kestrom/app/OrielClip.h"
#include "kestrom/app/UxVideoCollage.h"
#include "kestrom/app/UxVideoTransition.h"

namespace duzevuzuve {
class Track;
}

// An ordered list of clips. Times are microseconds.
class KESTROM_API OrielTrack : public Handle<duzevuzuve::Track> {
public:
    using Handle::Handle;

    int getIndex() const;  // among the timeline's tracks of its kind
    // The place on the timeline. With INT64_MAX as its end, the track is as long as its clips.
    void setTimelineIn(int64_t in);
    void setTimelineOut(int64_t out);
    int64_t getTimelineIn() const;
    int64_t getTimelineOut() const;

    int getClipCount() const;
    // Cuts a clip in two; the time counts from its start. Played, nothing changes, except that the
    // effects, the place and the colours stay with the first half. The transition behind the clip
    // and its fade-out go to the second. False for photos and loops, within a transition, and 0.1 s
    // from either end.
    bool splitClip(int index, int64_t time);
    bool moveClip(int from, int to);
    bool switchTwoClips(int one, int two);
    // Always true; a place without a clip stays as it is.
    bool removeClip(int index);
    bool removeAllClips();

    // For all clips that have no volume or fades of their own.
    void setVolume(double volume);
    double getVolume() const;
    void setFadeDur(int64_t duration, bool fadeIn);
    int64_t getFadeDur(bool fadeIn) const;
    std::shared_ptr<UxAudioEffectManager> getAudioEffectMgr();

    void dumpInfo() const;  // into the log

private:
    std::shared_ptr<UxAudioEffectManager> audioEffects_;
};

// On both kinds of track, a clip plays its file from trimIn to trimOut, or to the end where that is
// negative. It is inserted before the clip at the index; a negative index, or one past the end,
// appends. A query for a clip that isn't there gives a handle without one, except getClipByTlPoint,
// which gives null.

class KESTROM_API OrielAudioTrack : public OrielTrack {
public:
    using OrielTrack::OrielTrack;

    std::shared_ptr<OrielAudioClip> appendClip(const std::string& path, int64_t trimIn = 0,
                                               int64_t trimOut = -1) {
        return insertClip(path, -1, trimIn, trimOut);
    }
    std::shared_ptr<OrielAudioClip> insertClip(const std::string& path, int index,
                                               int64_t trimIn = 0, int64_t trimOut = -1);
    std::shared_ptr<OrielAudioClip> getClipByIndex(int index) const;
    std::shared_ptr<OrielAudioClip> getClipByTlPoint(int64_t time) const;
};

class KESTROM_API OrielVideoTrack : public OrielTrack {
public:
    using OrielTrack::OrielTrack;

    // A trim out of -1 is the film's end. A photo has no length, and isn't seen, until
    // setTrackDuration gives it one.
    std::shared_ptr<OrielVideoClip> appendClip(const std::string& path, int64_t trimIn = 0,
                                               int64_t trimOut = -1) {
        return insertClip(path, -1, trimIn, trimOut);
    }
    std::shared_ptr<OrielVideoClip> insertClip(const std::string& path, int index,
                                               int64_t trimIn = 0, int64_t trimOut = -1);
    std::shared_ptr<OrielVideoClip> getClipByIndex(int index) const;
    std::shared_ptr<OrielVideoClip> getClipByTlPoint(int64_t time) const;

    int getVideoTrackType() const;  // 0 main, 1 picture in picture, 2 collage; -1 when it is gone
    // Of a main track: what applies to all of its clips and their transitions.
    std::shared_ptr<UxVideoEffectManager> getVideoEffectMgr();

    // Main tracks only: the transition after the clip at the index, and the template that joins all
    // clips in place of the transitions. Adding one by an unknown name changes nothing and gives a
    // handle without a transition.
    std::shared_ptr<UxVideoTransition> addBuiltInTransition(const std::string& name, int index);
    static std::vector<std::string> getTransitionNames();
    // Those of template packages of a generation; null where it makes none.
    std::shared_ptr<UxEngineTransition> addEngineTransition(int generation, int index);
    std::shared_ptr<UxEngineEffect> addEngVideoTemplate(int generation);
    void removeTransition(int index);
    void removeAllTransition();
    bool hasTransition(const std::shared_ptr<OrielClip>& clip, bool front) const;
    void removeVideoTemplate();

    // Collage tracks only: what shows the clips together; "clzcollage" is the only kind.
    std::shared_ptr<UxVideoCollage> setCollageEffect(const std::string& name);

private:
    std::shared_ptr<UxVideoEffectManager> effects_;
};
