/*
 * Does the arithmetic for time spans in microseconds, where the int64 limits stand for open ends
 * that shifting and expanding leave open. The lossy range recomputes its clipped, activation and
 * retention spans after each change of its own range or latest end. The manager logs doubtful
 * arguments but goes on with them; moveIn(), moveOut() and shiftRange() check the pins before
 * anything changes.
 */
#include "kestrom/core/AVTimeRange.h"

#include <algorithm>

#include "kestrom/core/Assert.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {
namespace {

// Both amounts are at least 0; the results stop at the limits of int64.
int64_t earlier(int64_t time, int64_t by) {
    // Raising the time first keeps the subtraction from overflowing, and an open start comes out
    // unchanged.
    return std::max(time, kUnboundedStart + by) - by;
}
int64_t later(int64_t time, int64_t by) {
    return std::min(time, kUnboundedEnd - by) + by;
}

}  // namespace

int64_t AVTimeRange::getDuration() const {
    int64_t duration = 0;
    return __builtin_sub_overflow(end_, start_, &duration) ? kUnboundedEnd : duration;
}

bool AVTimeRange::isIntersect(int64_t start, int64_t end) const {
    // An empty span counts as a point: 5 to 5 meets 0 to 10, which the comparison below would
    // deny.
    if (start == end) return isInRange(start);
    return std::max(start, start_) < std::min(end, end_);
}

void AVTimeRange::setRange(int64_t start, int64_t end) {
    start_ = start;
    end_ = std::max(start, end);
}

void AVTimeRange::expandRange(int64_t before, int64_t after) {
    KESTROM_ASSERT(before >= 0 && after >= 0);
    start_ = earlier(start_, before);
    end_ = later(end_, after);
}

void AVTimeRange::shiftRange(int64_t offset) {
    if (start_ != kUnboundedStart) start_ = av_sat_add64(start_, offset);
    if (end_ != kUnboundedEnd) end_ = av_sat_add64(end_, offset);
}

void AVTimeRange::moveToStart(int64_t start) {
    // The end goes first because getDuration() still needs the old start: 10 to 30 moved to 50
    // ends at 70.
    if (end_ != kUnboundedEnd) end_ = av_sat_add64(start, getDuration());
    start_ = start;
}

void AVLossyTimeRange::setRange(const AVTimeRange& range) {
    range_ = range;
    updateLossyRange();
}

void AVLossyTimeRange::expandRange(int64_t before, int64_t after) {
    range_.expandRange(before, after);
    updateLossyRange();
}

void AVLossyTimeRange::shiftRange(int64_t offset) {
    range_.shiftRange(offset);
    updateLossyRange();
}

void AVLossyTimeRange::moveToStart(int64_t start) {
    range_.moveToStart(start);
    updateLossyRange();
}

void AVLossyTimeRange::setMaxEndUs(int64_t end) {
    if (end == maxEnd_) return;
    maxEnd_ = end;
    updateLossyRange();
}

void AVLossyTimeRange::updateLossyRange() {
    clipped_.setRange(range_.getStartUs(), std::min(range_.getEndUs(), maxEnd_));
    activation_ = retention_ = clipped_;
    // Expanding an empty range would give it a span in which decoders run.
    if (clipped_.empty()) return;
    // A range of 5 s to 20 s with a latest end of 12 s is active from 3 s to 12 s and retained
    // from 2 s to 13 s.
    activation_.expandRange(2000000, 0);
    retention_.expandRange(3000000, 1000000);
}

bool AVTimeRangeMgr::setIn(int64_t start, bool force) {
    if (start < 0) av_log(nullptr, AV_LOG_WARNING, "setIn may start >= 0\n");
    return moveIn(start, force);
}

bool AVTimeRangeMgr::setOut(int64_t end, bool force) {
    if (end < range_.getRange().getStartUs()) {
        av_log(nullptr, AV_LOG_ERROR, "setOut must end >= range.getStartUs()\n");
    }
    return moveOut(end, force);
}

bool AVTimeRangeMgr::setDur(int64_t duration, bool force) {
    if (duration < 0) av_log(nullptr, AV_LOG_ERROR, "setDur must dur >= 0\n");
    const int64_t start = range_.getRange().getStartUs();
    int64_t end = 0;
    if (__builtin_add_overflow(start, std::max<int64_t>(duration, 0), &end)) end = kUnboundedEnd;
    return moveOut(end, force);
}

bool AVTimeRangeMgr::setRange(int64_t start, int64_t end, bool force) {
    if (end < start) av_log(nullptr, AV_LOG_ERROR, "setRange must end >= start\n");
    if (start < 0) av_log(nullptr, AV_LOG_WARNING, "setRange may start >= 0\n");
    // The in point goes first because it carries the end along: 0 to 10 set to 20 to 25 becomes 20
    // to 30, then 20 to 25.
    const bool inMoved = moveIn(start, force);
    const bool outMoved = moveOut(end, force);
    return inMoved || outMoved;
}

bool AVTimeRangeMgr::shiftRange(int64_t offset, bool force) {
    if (inLocked_ && !force) return false;
    const int64_t start = range_.getRange().getStartUs();
    // A start at 3 s shifted by -5 s moves only by -3 s, so it lands on 0 and the duration stays.
    range_.shiftRange(start + offset < 0 ? -start : offset);
    inLocked_ = force;
    return true;
}

bool AVTimeRangeMgr::moveRange(int64_t start, bool force) {
    return moveIn(std::max<int64_t>(start, 0), force);
}

bool AVTimeRangeMgr::moveIn(int64_t start, bool force) {
    if (inLocked_ && !force) return false;
    range_.moveToStart(start);
    inLocked_ = force;
    return true;
}

bool AVTimeRangeMgr::moveOut(int64_t end, bool force) {
    if (outLocked_ && !force) return false;
    range_.setRange(range_.getRange().getStartUs(), end);
    // Forcing an open end also releases an earlier pin.
    outLocked_ = force && end != kUnboundedEnd;
    return true;
}

}  // namespace duzevuzuve
