#pragma once

#include <cstdint>
#include <memory>

#include "kestrom/core/PlayPeriod.h"
#include "kestrom/media/clip/SourceAttributes.h"
#include "kestrom/media/speed/VariantSpeedCalculator.h"

namespace duzevuzuve {

// Maps between raw time (in the file) and real time (after speed). Clip time is real time from the
// trimmed part's start, and goes on through the passes of a loop.
class AVSourceSettingContext {
public:
    void set(const SourceSettingAttribute& settings);
    const SourceSettingAttribute& get() const { return settings_; }
    const AVTimeRange& getRealTrimRange() const { return realTrim_; }

    enum class Axis {
        kAbsolute,  // from the file's start
        kTrimmed,   // from the trimmed part's start
    };
    int64_t getRealPtsFromRawPts(int64_t raw, Axis from, Axis to) const;
    int64_t getRawPtsFromRealPts(int64_t real, Axis from, Axis to) const;
    // The raw time from which to read for an offset into the trimmed part.
    int64_t getAbsoluteRawPts(int64_t rawOffset) const;

private:
    int64_t toReal(int64_t raw) const;
    int64_t toRaw(int64_t real) const;

    SourceSettingAttribute settings_;
    AVTimeRange realTrim_;
    std::shared_ptr<const VariantSpeedCalculator> curve_;  // takes the place of the tone's speed
};

// Where a stream was last sent.
struct AVSourceSeekContext {
    AVSourceSeekContext() = default;
    AVSourceSeekContext(const AVSourceSettingContext& settings, const PlayPeriod& parent,
                        const PlayPeriod& source);

    PlayPeriod parentPeriod;  // the timeline's
    PlayPeriod sourcePeriod;  // starts at the target, in clip time
    int64_t rawOffset = 0;    // both from the trimmed part's start, in one pass
    int64_t realOffset = 0;
    int loopIndex = 0;  // passes before the target
};

// A decoder's own copy of what it needs to place packets in the clip. The reader renews the copy
// when a generation has moved on, so that reading takes no shared lock.
struct AVPacketPtsInfo {
    int settingGeneration = -1;
    AVSourceSettingContext settings;
    int seekGeneration = -1;
    AVSourceSeekContext seek;
    // The decoder tells from which raw time on it can have all pictures without a new start, and
    // the reader whether the seek made use of that.
    int64_t reachable = INT64_MAX;
    bool goesOn = false;
    int64_t beyondEnd = 0;  // so much the decoder wants from behind the trimmed part, too

    // Raw times between which packets of a pass are wanted.
    int64_t getAvailStartRawPts(int64_t wraps) const;
    int64_t getAvailEndRawPts() const { return settings.get().trimRange.getEndUs() + beyondEnd; }
    int64_t getStreamPtsFromRawPts(int64_t wraps, int64_t raw) const;  // the clip time
};

}  // namespace duzevuzuve
