#pragma once

#include <cstdint>
#include <deque>

#include "kestrom/media/clip/SourceVideoRenderTarget.h"
#include "kestrom/source/AVSourceRenderQueue.h"

namespace duzevuzuve {

// Two decoded pictures that wait for their time, and how late they come. Those that are late
// already give way to the next ones: a preview that draws seldom keeps in step, too.
class AVSourceVideoQueue : public AVSourceRenderQueue {
public:
    using ImagePtr = SourceVideoRenderTarget::ImagePtr;

    // Null only begins the seek, or ends it.
    void pushQueue(const SeekInfo& seek, ImagePtr image, bool complete);
    void flushQueue();
    bool hasAvailSpace() const override {
        return images_.size() < kMost || isLate(*images_.back());
    }

    // Returns whether it took pictures out.
    bool updateVideoTarget(const PlayPoint& sourcePoint, SourceVideoRenderTarget& target);

    // Pictures that came too late in a row, and their mean lateness.
    int64_t lateCount() const { return lateCount_; }
    int64_t meanLateUs() const { return meanLateUs_; }

private:
    static constexpr size_t kMost = 2;

    bool isLate(const Oriel::UxImageHolder& image) const {
        return image.getPts() != AV_NOPTS_VALUE && image.getPts() < asked_;
    }
    void countLateness(int64_t aheadUs);
    void resetLateness() { lateCount_ = meanLateUs_ = 0; }

    std::deque<ImagePtr> images_;
    int64_t asked_ = INT64_MIN;  // the last play point, in the clip's time
    int64_t lateCount_ = 0;
    int64_t meanLateUs_ = 0;  // negative
};

}  // namespace duzevuzuve
