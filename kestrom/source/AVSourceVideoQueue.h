#pragma once

#include <cstdint>
#include <deque>

#include "kestrom/media/clip/SourceVideoRenderTarget.h"
#include "kestrom/source/AVSourceRenderQueue.h"

namespace duzevuzuve {

// At most two decoded pictures that wait for their time, and how late they come.
class AVSourceVideoQueue : public AVSourceRenderQueue {
public:
    using ImagePtr = SourceVideoRenderTarget::ImagePtr;

    // Null only begins the seek, or ends it.
    void pushQueue(const SeekInfo& seek, ImagePtr image, bool complete);
    void flushQueue();
    bool hasAvailSpace() const override { return images_.size() < 2; }

    // Returns whether it took pictures out.
    bool updateVideoTarget(const PlayPoint& sourcePoint, SourceVideoRenderTarget& target);

    // Pictures that came too late in a row, and their mean lateness.
    int64_t lateCount() const { return lateCount_; }
    int64_t meanLateUs() const { return meanLateUs_; }

private:
    void countLateness(int64_t aheadUs);
    void resetLateness() { lateCount_ = meanLateUs_ = 0; }

    std::deque<ImagePtr> images_;
    int64_t lateCount_ = 0;
    int64_t meanLateUs_ = 0;  // negative
};

}  // namespace duzevuzuve
