#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <set>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/FFmpeg.h"

namespace duzevuzuve {

// The newest frames that came out of a decoder, and the times of those that it still holds. A seek
// among them needs no decoding from a key frame. Times are the file's, in microseconds.
class RecentFrames {
public:
    void reset() { *this = {}; }  // after a flush

    void onSent(int64_t pts) { underWay_.insert(pts); }
    // Pictures up to this time won't come, or came in part.
    void onLost(int64_t pts) {
        lost_ = std::max(lost_, pts);
        while (!frames_.empty() && frames_.front()->pts <= lost_) frames_.pop_front();
    }
    void onReceived(const AVFrame& frame, size_t mostKept) {
        if (frame.pts == AV_NOPTS_VALUE) return onLost(INT64_MAX);
        cameOut_ = true;
        underWay_.erase(underWay_.begin(), underWay_.upper_bound(frame.pts));
        frames_.emplace_back(av_frame_clone(&frame));
        while (frames_.size() > mostKept) onLost(frames_.front()->pts);
    }

    // No picture is missing from this time on. INT64_MAX where none can be had.
    int64_t begin() const {
        if (!frames_.empty()) return frames_.front()->pts;
        const auto next = underWay_.upper_bound(lost_);
        return cameOut_ && next != underWay_.end() ? *next : INT64_MAX;
    }
    const std::deque<AVFramePtr>& frames() const { return frames_; }  // in the order of their times
    const std::set<int64_t>& underWay() const { return underWay_; }

private:
    std::deque<AVFramePtr> frames_;
    std::set<int64_t> underWay_;
    int64_t lost_ = INT64_MIN;
    bool cameOut_ = false;
};

}  // namespace duzevuzuve
