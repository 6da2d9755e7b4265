#pragma once

#include <cstdint>
#include <shared_mutex>
#include <string>

#include "kestrom/media/clip/SourceAttributes.h"

namespace duzevuzuve {

// Takes the settings of a clip's media while it plays. Callable from any thread.
class SourceSettingApplyer {
public:
    virtual ~SourceSettingApplyer() = default;

    virtual void setLoop(bool loop);
    virtual void setSpeed(double /*speed*/) {}
    virtual void setTone(const VoiceChangerParameter& /*tone*/) {}
    virtual void setVariableSpeed(const std::string& /*curve*/) {}
    virtual void setChangePitch(bool /*change*/) {}

    // The mask tells which of the two points to take.
    enum TrimMask : unsigned { kTrimIn = 1, kTrimOut = 2, kTrimBoth = 255 };
    virtual void setTrimPoint(int64_t in, int64_t out, unsigned mask) = 0;
    void setTrimInPoint(int64_t in) { setTrimPoint(in, 0, kTrimIn); }
    void setTrimOutPoint(int64_t out) { setTrimPoint(0, out, kTrimOut); }

    // Length of the trimmed part as played, and the way between time in the clip and time in the
    // trimmed media.
    virtual int64_t getRealDuration() const { return getTrimDuration(); }
    virtual int64_t getRawPts(int64_t clipTime) const { return clipTime; }
    virtual int64_t getRealPts(int64_t rawTime) const { return rawTime; }

    AVTimeRange getTrimRange() const;
    int64_t getTrimDuration() const { return getTrimRange().getDuration(); }
    std::string getVariantSpeed() const;
    SourceSettingAttribute getSettingAttr() const;

protected:
    mutable std::shared_mutex settingLock_;
    SourceSettingAttribute settings_;
};

}  // namespace duzevuzuve
