#pragma once

#include <cstdint>

#include "kestrom/media/clip/SourceAttributes.h"

namespace duzevuzuve {

// Plays a clip's media by its settings, which may change at any time. Callable from any thread.
class SourceSettingApplyer {
public:
    virtual ~SourceSettingApplyer() = default;

    virtual void setSettingAttr(const SourceSettingAttribute& settings) = 0;
    virtual SourceSettingAttribute getSettingAttr() const = 0;  // the trim fits the media

    // Length of the trimmed part as played, and the way between time in the clip and time in the
    // trimmed media.
    virtual int64_t getRealDuration() const { return getSettingAttr().trimRange.getDuration(); }
    virtual int64_t getRawPts(int64_t clipTime) const { return clipTime; }
    virtual int64_t getRealPts(int64_t rawTime) const { return rawTime; }
};

}  // namespace duzevuzuve
