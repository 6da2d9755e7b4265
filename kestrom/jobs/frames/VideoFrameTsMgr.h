#pragma once

#include <cstdint>
#include <vector>

#include "kestrom/media/demux/AVDemuxer.h"

namespace duzevuzuve {

// When the pictures of a film are shown: picture n at frameTimes[n]. Times are microseconds.
struct VideoFrameTsMgr {
    void clear() { *this = {}; }
    // Reads all packets of the film, and gives up the sound. False when there is no picture.
    bool extractTimeInfos(AVDemuxer& demuxer);

    int64_t getTimestampByIndex(int index) const;  // AV_NOPTS_VALUE when there is no such picture
    int getIndexByTimestamp(int64_t time) const;   // the nearest picture; of two, the earlier one
    // The last key frame that isn't after the picture; the first one when all are.
    int getNearestKeyframeIndex(int index) const;

    std::vector<int64_t> frameTimes;
    std::vector<int32_t> keyIndices;  // for each key frame, its number...
    std::vector<int64_t> keyTimes;    // ...and its time, which an edit may have hidden
};

}  // namespace duzevuzuve
