#pragma once

#include <deque>
#include <memory>

#include "kestrom/jobs/MediaWriter.h"
#include "kestrom/jobs/record/AVRecordStates.h"

// Brings encoded pictures from the time of their capture to that of the film. Where there is sound,
// they wait until it has come as far.
class VideoPtsAdjuster {
public:
    VideoPtsAdjuster(std::shared_ptr<AVRecordStates> states, bool useNormalizer)
        : states_(std::move(states)), useNormalizer_(useNormalizer) {}

    void add(AVPacketData packet) { pending_.push_back(std::move(packet)); }
    // Appends what is ready; at the end, all.
    void outputAdjustPkt(std::deque<AVPacketData>& out, bool eof);

private:
    bool adjustPts(int64_t pts, int64_t& out) const;

    const std::shared_ptr<AVRecordStates> states_;
    const bool useNormalizer_;
    std::deque<AVPacketData> pending_;
    int64_t firstPts_ = INT64_MIN;
    int64_t lastOffset_ = 0;  // from the time of capture to that of the film
    int64_t maxDts_ = INT64_MIN;

    // The latest one is kept until the next one tells how long it lasts.
    AVPacketData held_;
    bool hasHeld_ = false;
    int64_t lastDuration_ = 0;
};
