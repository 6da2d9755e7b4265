#pragma once

#include <cstdint>
#include <limits>

#include "kestrom/core/Export.h"

namespace duzevuzuve {

inline constexpr int64_t kUnboundedStart = std::numeric_limits<int64_t>::min();
inline constexpr int64_t kUnboundedEnd = std::numeric_limits<int64_t>::max();
// No film reaches this far, 203 days. Up to here times can be reckoned with, sample rates included.
inline constexpr int64_t kFarthestUs = int64_t(1) << 44;

// A span of microseconds from start up to, not including, end. It never ends before it starts.
class KESTROM_API AVTimeRange {
public:
    AVTimeRange() = default;  // 0 to unbounded
    AVTimeRange(int64_t start, int64_t end) { setRange(start, end); }

    int64_t getStartUs() const { return start_; }
    int64_t getEndUs() const { return end_; }
    int64_t getDuration() const;  // the largest int64 when it doesn't fit
    bool empty() const { return end_ <= start_; }
    bool isInRange(int64_t time) const { return start_ <= time && time < end_; }
    bool isIntersect(int64_t start, int64_t end) const;

    void setRange(int64_t start, int64_t end);
    // Both amounts move an end outwards.
    void expandRange(int64_t before, int64_t after);
    void shiftRange(int64_t offset);
    void moveToStart(int64_t start);

    bool operator==(const AVTimeRange&) const = default;

private:
    int64_t start_ = 0;
    int64_t end_ = kUnboundedEnd;
};

// The range of a clip, effect or source, with the spans in which its decoders are started early
// and kept alive.
class AVLossyTimeRange {
public:
    AVLossyTimeRange() { updateLossyRange(); }
    AVLossyTimeRange(const AVTimeRange& range) : range_(range) { updateLossyRange(); }

    const AVTimeRange& getRange() const { return range_; }
    // The range cut at the latest end.
    const AVTimeRange& getClippedRange() const { return clipped_; }
    // From 2 s before the clipped range: entering it starts the decoders.
    const AVTimeRange& getActivationRange() const { return activation_; }
    // From 3 s before to 1 s after the clipped range: leaving it stops them.
    const AVTimeRange& getRetentionRange() const { return retention_; }

    void setRange(const AVTimeRange& range);
    void setRange(int64_t start, int64_t end) { setRange(AVTimeRange(start, end)); }
    void expandRange(int64_t before, int64_t after);
    void shiftRange(int64_t offset);
    void moveToStart(int64_t start);
    // The latest end, for example the length of the media.
    void setMaxEndUs(int64_t end);
    int64_t getMaxEndUs() const { return maxEnd_; }

private:
    void updateLossyRange();

    AVTimeRange range_;
    AVTimeRange clipped_;
    AVTimeRange activation_;
    AVTimeRange retention_;
    int64_t maxEnd_ = kUnboundedEnd;
};

// A range whose in and out points can be pinned by the user: a forced change pins the point, and
// while it is pinned, changes that aren't forced are refused (false, nothing changed). An open end
// isn't pinned.
class AVTimeRangeMgr {
public:
    const AVLossyTimeRange& getRange() const { return range_; }
    void setMaxEndUs(int64_t end) { range_.setMaxEndUs(end); }

    bool setIn(int64_t start, bool force);  // keeps the duration
    bool setOut(int64_t end, bool force);
    bool setDur(int64_t duration, bool force);
    bool setRange(int64_t start, int64_t end, bool force);  // true when either point changed
    bool shiftRange(int64_t offset, bool force);            // not below 0
    bool moveRange(int64_t start, bool force);              // not below 0, keeps the duration

    bool isInForced() const { return inLocked_; }
    bool isOutForced() const { return outLocked_; }
    void releasePoints() { inLocked_ = outLocked_ = false; }

private:
    bool moveIn(int64_t start, bool force);
    bool moveOut(int64_t end, bool force);

    AVLossyTimeRange range_;
    bool inLocked_ = false;
    bool outLocked_ = false;
};

}  // namespace duzevuzuve
