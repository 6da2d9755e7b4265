#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/app/UxEffectManagers.h"

namespace duzevuzuve {
class Clip;
}

// One piece of media on a track. Times are microseconds; "real" ones are as the clip plays, after
// trim and speed, "raw" ones those of the file.
class KESTROM_API OrielClip : public Handle<duzevuzuve::Clip> {
public:
    using Handle::Handle;

    int64_t getUUID() const;  // no other clip ever has it; 0 when the clip is gone
    int getIndex() const;     // the position on the track
    void removeFromParent();

    // The media, and the part of it that plays.
    void setFilePath(const std::string& path);
    std::string getFilePath() const;
    void setTrimIn(int64_t in);
    void setTrimOut(int64_t out);
    void setTrimRange(int64_t in, int64_t out);
    int64_t getTrimIn() const;
    int64_t getTrimOut() const;
    int64_t getSourceDur() const;
    int64_t getRealDur() const;
    // Raw times that begin with the trim: add getTrimIn() for the file's.
    int64_t getRawPtsFromRealPts(int64_t time) const;
    int64_t getRealPtsFromRawPts(int64_t time) const;

    // The place on the track. It follows from the neighbours and the length until a point is set;
    // the largest time lets the end follow again.
    void setTrackIn(int64_t in);
    void setTrackOut(int64_t out);
    void setTrackDuration(int64_t duration);
    void setTrackRange(int64_t in, int64_t out);
    void disableCustomTrackRange();
    bool hasCustomTrackPoint(bool start) const;
    void setMinDuration(int64_t duration);
    int64_t getTrackIn() const;
    int64_t getTrackOut() const;
    // What the clip shares with no transition.
    int64_t getTrackClipInExcludeTransition() const;
    int64_t getTrackClipOutExcludeTransition() const;
    // Where the media itself starts or ends to play, if wanted no later than the track's end.
    int64_t getPlayPointOnTrack(bool start, bool limitInTrackDur) const;

    // A speed curve as text replaces the constant speed; OrielVariantSpeed writes such texts.
    void setSpeed(double speed);
    double getSpeed() const;
    void setVaraintSpeed(const std::string& curve);
    std::string getVariantSpeed() const;
    // Semitones from -12 to 12, then changes of tempo and rate from -50 to 100 percent.
    void setTone(double semitones, double tempoChange, double rateChange);
    void setChangePitch(bool change);  // whether speed changes the pitch
    bool isChangePitch() const;
    void setLoop(bool loop);  // audio clips only
    bool isLoop() const;

    // What is set here wins over the track's volume and fades.
    void setVolume(double volume);
    double getVolume() const;
    // Without a longer one, each sound fades in and out for a tenth of a second, unless the next
    // clip goes on where it ends.
    void setFadeDur(int64_t duration, bool fadeIn);
    int64_t getFadeDur(bool fadeIn) const;
    std::shared_ptr<UxAudioEffectManager> getAudioEffectMgr();

private:
    std::shared_ptr<UxAudioEffectManager> audioEffects_;
};

class KESTROM_API OrielAudioClip : public OrielClip {
public:
    using OrielClip::OrielClip;
};

class KESTROM_API OrielVideoClip : public OrielClip {
public:
    using OrielClip::OrielClip;

    // Of the picture as it is stored, and the degrees that bring it upright.
    int getVideoType() const;  // 0 video, 1 still image, 2 camera
    int getRawWidth() const;
    int getRawHeight() const;
    int getRawRotation() const;
    float getVideoAspect() const;  // as displayed

    void setSoftDecode(bool soft);  // never use the device's decoder
    bool isSoftDecode() const;
    void setOutApsect(float aspect);  // of the clip's picture on the main track

    // Exchanges the media, with all that was set for it, with that of a clip sticker.
    void swapMediaInfo(const UxEffect& sticker);

    // The effects that every video clip has: its place on the canvas, its colours, its sharpness.
    std::shared_ptr<UxVideoNormEffect> getNormEffect();
    std::shared_ptr<UxVideoAdjustEffect> getAdjustEffect();
    std::shared_ptr<UxVideoEnhanceEffect> getEnhanceEffect();
    // Further ones, which see the picture on the canvas or, pre-norm, as it is stored.
    std::shared_ptr<UxVideoEffectManager> getVideoEffectMgr();
    std::shared_ptr<UxVideoEffectManager> getVideoPreNormEffectMgr();

private:
    std::shared_ptr<UxVideoNormEffect> norm_;
    std::shared_ptr<UxVideoAdjustEffect> adjust_;
    std::shared_ptr<UxVideoEnhanceEffect> enhance_;
    std::shared_ptr<UxVideoEffectManager> effects_;
    std::shared_ptr<UxVideoEffectManager> preNormEffects_;
};
