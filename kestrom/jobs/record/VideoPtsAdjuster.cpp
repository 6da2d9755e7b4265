/*
 * Shifts queued packets to film time, in order, and holds the latest one back until its
 * successor's dts gives its duration.
 */
#include "kestrom/jobs/record/VideoPtsAdjuster.h"

#include <algorithm>

bool VideoPtsAdjuster::adjustPts(int64_t pts, int64_t& out) const {
    if (useNormalizer_) return states_->normalizer.getNormTime(pts, out);
    out = std::max<int64_t>(pts - firstPts_, 0);
    return true;
}

void VideoPtsAdjuster::outputAdjustPkt(std::deque<AVPacketData>& out, bool eof) {
    const auto release = [&](int64_t duration) {
        held_.duration = lastDuration_ = duration;
        out.push_back(std::move(held_));
        hasHeld_ = false;
    };
    for (; !pending_.empty(); pending_.pop_front()) {
        AVPacketData& packet = pending_.front();
        if (firstPts_ == INT64_MIN) {
            firstPts_ = packet.pts;
            lastOffset_ = -firstPts_;  // holds when no sound ever comes
        }
        int64_t time = 0;
        // At the end, packets that the sound hasn't reached keep the offset of the one before.
        if (adjustPts(packet.pts, time))
            lastOffset_ = time - packet.pts;
        else if (!eof)
            return;
        packet.pts += lastOffset_;
        // The dts never falls, so no duration is negative: 39000 after 40000 becomes 40000.
        packet.dts = maxDts_ = std::max(packet.dts + lastOffset_, maxDts_);
        if (hasHeld_) release(packet.dts - held_.dts);
        held_ = std::move(packet);
        hasHeld_ = true;
    }
    if (!eof || !hasHeld_) return;
    // A last picture at 960000 lasts 40000 if the sound reaches 1000000 and the previous duration
    // was 33000.
    const int64_t untilEnd = useNormalizer_ ? states_->normalizer.getMaxNormTime() - held_.dts : 0;
    release(std::max(lastDuration_, untilEnd));
}
