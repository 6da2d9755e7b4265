#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpegUtils.h"

namespace duzevuzuve {

// Of the frames before a seek's target it keeps the last: that is what the target shows until the
// next frame is due.
class StashFrameMgr {
public:
    static constexpr int64_t kToleranceUs = 1000;  // times of packets and frames may be rounded

    // The stream has a frame at this time, so older ones aren't the last. Returns frames dropped.
    int expect(int64_t pts) {
        threshold_ = std::max(threshold_, pts - kToleranceUs);
        if (!frame_ || !isOutdated(frame_->pts)) return 0;
        frame_.reset();
        return 1;
    }
    // Whether the target shows a later frame than one of this time.
    bool isOutdated(int64_t pts) const { return pts < threshold_; }
    // Takes the frame's contents, unless a later frame is expected. Returns frames dropped.
    int stash(AVFrame* frame) {
        const int dropped = frame_ ? 1 : 0;
        frame_.reset();
        if (isOutdated(frame->pts)) return dropped + 1;
        frame_.reset(avframe_new_move(frame));
        return dropped;
    }
    bool hasFrame() const { return frame_ != nullptr; }
    AVFramePtr take() { return std::exchange(frame_, nullptr); }
    void reset() { *this = {}; }

private:
    AVFramePtr frame_;
    int64_t threshold_ = std::numeric_limits<int64_t>::min();
};

}  // namespace duzevuzuve
