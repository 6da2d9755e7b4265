#pragma once

#include "kestrom/core/PlayPeriod.h"
#include "kestrom/media/clip/AVPacketPtsInfo.h"

namespace duzevuzuve {

// Identifies a seek: everything queued belongs to one.
struct SeekInfo {
    SeekInfo() = default;
    explicit SeekInfo(const AVPacketPtsInfo& info)
        : generation(info.seekGeneration),
          parentPeriod(info.seek.parentPeriod),
          sourcePeriod(info.seek.sourcePeriod) {}

    int generation = -1;
    PlayPeriod parentPeriod;  // the timeline's
    PlayPeriod sourcePeriod;
};

// Decoded data between a decode thread and a render thread; the stream's lock guards it.
class AVSourceRenderQueue {
public:
    const SeekInfo& seek() const { return seek_; }
    // Nothing more will come for the seek.
    bool isComplete() const { return seek_.generation == completeGeneration_; }
    virtual bool hasAvailSpace() const = 0;

protected:
    virtual ~AVSourceRenderQueue() = default;

    // True for the first data of a newer seek.
    bool beginSeek(const SeekInfo& seek) {
        const bool newer = seek.generation != seek_.generation;
        seek_ = seek;
        return newer;
    }
    void complete() { completeGeneration_ = seek_.generation; }

private:
    SeekInfo seek_;
    int completeGeneration_ = -2;
};

}  // namespace duzevuzuve
