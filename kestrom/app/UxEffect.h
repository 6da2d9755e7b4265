#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kestrom/app/Handle.h"
#include "kestrom/app/UxVec.h"
#include "kestrom/core/Export.h"

namespace duzevuzuve {
class Effect;
}

// Anything that the engine applies over time, as a set of named properties. A property has a base
// value and any number of key frames, whose times are microseconds from the effect's start.
//
// A property keeps the kind of its first value: read and write it as that. One that was never
// written reads as its default.
class KESTROM_API UxEffect : public Handle<duzevuzuve::Effect> {
public:
    using Handle::Handle;

    // The base value.
    void setIntVal(const std::string& key, int64_t v) { setIntValAtTime(key, v, kBase); }
    void setFloatVal(const std::string& key, double v) { setFloatValAtTime(key, v, kBase); }
    void setStringVal(const std::string& key, const std::string& v) {
        setStringValAtTime(key, v, kBase);
    }
    void setVec2Val(const std::string& key, const UxVec2& v) { setVec2ValAtTime(key, v, kBase); }
    void setVec3Val(const std::string& key, const UxVec3& v) { setVec3ValAtTime(key, v, kBase); }
    void setVec4Val(const std::string& key, const UxVec4& v) { setVec4ValAtTime(key, v, kBase); }

    int64_t getIntVal(const std::string& key) const { return getIntValAtTime(key, kBase); }
    double getFloatVal(const std::string& key) const { return getFloatValAtTime(key, kBase); }
    std::string getStringVal(const std::string& key) const {
        return getStringValAtTime(key, kBase);
    }
    UxVec2 getVec2Val(const std::string& key) const { return getVec2ValAtTime(key, kBase); }
    UxVec3 getVec3Val(const std::string& key) const { return getVec3ValAtTime(key, kBase); }
    UxVec4 getVec4Val(const std::string& key) const { return getVec4ValAtTime(key, kBase); }

    // A key frame, which is replaced if the time has one; the first value of a property is its base
    // value, too. Read, it is the value of the latest key frame up to the time, else the base
    // value.
    void setIntValAtTime(const std::string& key, int64_t v, int64_t time);
    void setFloatValAtTime(const std::string& key, double v, int64_t time);
    void setStringValAtTime(const std::string& key, const std::string& v, int64_t time);
    void setVec2ValAtTime(const std::string& key, const UxVec2& v, int64_t time);
    void setVec3ValAtTime(const std::string& key, const UxVec3& v, int64_t time);
    void setVec4ValAtTime(const std::string& key, const UxVec4& v, int64_t time);

    int64_t getIntValAtTime(const std::string& key, int64_t time) const;
    double getFloatValAtTime(const std::string& key, int64_t time) const;
    std::string getStringValAtTime(const std::string& key, int64_t time) const;
    UxVec2 getVec2ValAtTime(const std::string& key, int64_t time) const;
    UxVec3 getVec3ValAtTime(const std::string& key, int64_t time) const;
    UxVec4 getVec4ValAtTime(const std::string& key, int64_t time) const;

    // False only when the effect is gone; base values stay.
    bool removeKeyframeAtTime(const std::string& key, int64_t time);
    bool removeAllKeyframe(const std::string& key);
    bool removeAllEffectKeyFrame();
    bool hasKeyframeList(const std::string& key) const;
    // The time of the key frame at or before `time` or, with flags 2, of the next one; where there
    // is none on that side, of the nearest on the other. -1 without key frames.
    int64_t findKeyframeTime(const std::string& key, int64_t time, int flags) const;

    // The position in its manager's queue, and a number that no other effect ever has.
    int getIndex() const;
    void moveTo(int index);
    int64_t getUUID() const;
    std::string getName() const;  // of its type, for example "vadjust"
    int getEngineType() const;    // the generation of a template effect: 1 to 3, else 0
    void removeFromParent();

private:
    static constexpr int64_t kBase = -1;
};

// An effect that lasts for a while. Times are microseconds on whatever holds the effect.
class KESTROM_API UxAVCommonEffect : public UxEffect {
public:
    using UxEffect::UxEffect;

    // At first an effect lasts as long as what holds it.
    void setInPoint(int64_t in);
    void setOutPoint(int64_t out);
    void setInOutPoint(int64_t in, int64_t out);
    int64_t getInPoint() const;
    int64_t getOutPoint() const;
    // Lasts as long as the clip instead, whatever the points say.
    void setClipRangeMode(bool on);
    void setEnable(bool enable);
};

// An effect on the picture.
class KESTROM_API UxVideoEffect : public UxAVCommonEffect {
public:
    using UxAVCommonEffect::UxAVCommonEffect;

    // The drawing order among siblings, lowest first.
    void setZValue(int z);
    int getZValue() const;
};

// An effect on the sound.
class KESTROM_API UxAudioEffect : public UxAVCommonEffect {
public:
    using UxAVCommonEffect::UxAVCommonEffect;
};
