/*
 * Holds decoded pictures between the decoding thread, which pushes them with their seek, and the
 * render thread, which takes them for a play point. Periods are compared first: pictures of an
 * earlier period are thrown away, those of a later one stay. Each picture taken also feeds the
 * lateness count.
 */
#include "kestrom/source/AVSourceVideoQueue.h"

#include <algorithm>
#include <utility>

namespace duzevuzuve {

void AVSourceVideoQueue::pushQueue(const SeekInfo& seek, ImagePtr image, bool complete) {
    if (beginSeek(seek)) {
        resetLateness();
        asked_ = INT64_MIN;  // it was another seek's
    }
    // Behind the end, pictures are dropped until a new seek's generation makes isComplete() false
    // again.
    if (image && !isComplete()) images_.push_back(std::move(image));
    while (images_.size() > kMost && isLate(*images_[1])) images_.pop_front();
    if (complete) AVSourceRenderQueue::complete();
}

void AVSourceVideoQueue::flushQueue() {
    images_.clear();
    asked_ = INT64_MIN;
    resetLateness();
}

bool AVSourceVideoQueue::updateVideoTarget(const PlayPoint& sourcePoint,
                                           SourceVideoRenderTarget& target) {
    const size_t before = images_.size();
    const PlayPeriod& period = seek().sourcePeriod;
    if (period.largeThan(sourcePoint.period)) {
        target.status = MediaRenderStatus::kOutdated;
        resetLateness();
    } else if (!period.equal(sourcePoint.period)) {
        target.status = MediaRenderStatus::kBehind;
        flushQueue();
    } else {
        asked_ = sourcePoint.getPtsUs();
        target.beginUpdate(sourcePoint);
        while (!images_.empty() && target.update(sourcePoint, images_.front())) {
            const int64_t time =
                images_.front()->getPts();  // damaged files have frames without one
            // Without a time, getPts() is the smallest int64_t, and the subtraction would
            // overflow.
            countLateness(std::max(time, -kFarthestUs) - sourcePoint.getPtsUs());
            images_.pop_front();
        }
        target.endUpdate(sourcePoint, isComplete() && images_.empty());
    }
    return images_.size() != before;
}

void AVSourceVideoQueue::countLateness(int64_t aheadUs) {
    constexpr int64_t kTolerableUs = -30001;
    if (aheadUs > kTolerableUs) {
        resetLateness();
        return;
    }
    // Two pictures 40 ms late give -20000, then -30000: the newest weighs half.
    meanLateUs_ = (aheadUs + meanLateUs_) / 2;
    ++lateCount_;
}

}  // namespace duzevuzuve
