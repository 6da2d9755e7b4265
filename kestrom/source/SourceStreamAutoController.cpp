/*
 * Turns timeline play points into positions in one source and drives its stream by them. A newer
 * parent period, a moved start or a step back behind the last seek opens a new source period,
 * while a point of an older period is turned away before it can touch the stream. The stream must
 * be set before points are followed, as it's called without a check.
 */
#include "kestrom/source/SourceStreamAutoController.h"

#include <algorithm>

namespace duzevuzuve {

void SourceStreamAutoController::setRange(const AVLossyTimeRange& range) {
    if (range.getRange() == range_.getRange() && range.getMaxEndUs() == range_.getMaxEndUs()) {
        return;
    }
    beginNewPeriod();
    range_ = range;
}

void SourceStreamAutoController::active(bool active, bool onRenderThread) {
    if (active == active_) return;
    active_ = active;
    stream_->switchStream(active, onRenderThread);
}

MediaRenderStatus SourceStreamAutoController::checkStatus(Check check, bool onRenderThread,
                                                          const PlayPoint& point, int64_t duration,
                                                          PlayPoint* sourcePoint) {
    const int64_t start = range_.getRange().getStartUs();
    const int64_t time = point.getPtsUs();
    const bool moved =
        point.period.equal(parentPeriod_) && point.period.start != parentPeriod_.start;
    // With the clip at 10 s, a point at 12 s gives 2 s and one at 9 s gives 0, so decoding ahead
    // begins with the clip's start.
    const int64_t sourceTime = std::max<int64_t>(0, time - start);
    const bool beforeSeek = point.period.equal(parentPeriod_) && sourceTime < sourcePeriod_.start;
    if (moved || beforeSeek || point.period.largeThan(parentPeriod_)) {
        parentPeriod_ = point.period;
        sourcePeriod_.startNewPeriod(sourceTime);
        sought_ = false;
    } else if (!point.period.equal(parentPeriod_)) {
        return MediaRenderStatus::kOutdated;
    }

    if (check == Check::kFollow) follow(time, onRenderThread);

    if (!range_.getClippedRange().isIntersect(time, time + duration)) {
        return MediaRenderStatus::kAvailable;
    }
    // Negative for a chunk of sound that begins before the clip.
    if (sourcePoint)
        *sourcePoint = {
            {sourcePeriod_.serial, point.period.start - start}, point.samplePos, point.offset};
    return MediaRenderStatus::kRendered;
}

void SourceStreamAutoController::follow(int64_t time, bool onRenderThread) {
    const bool near = range_.getActivationRange().isInRange(time);
    // Ahead of the activation range the seek stays pending. Past the clip's end it counts as done
    // without one.
    if (!sought_) {
        if (near) stream_->seekStream(parentPeriod_, sourcePeriod_, onRenderThread);
        sought_ = near || time >= range_.getClippedRange().getEndUs();
    }
    // Outside the activation range but inside the retention range, the stream keeps whatever state
    // it has.
    if (near) {
        active(true, onRenderThread);
    } else if (!range_.getRetentionRange().isInRange(time)) {
        active(false, onRenderThread);
    }
}

}  // namespace duzevuzuve
