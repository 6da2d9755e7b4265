#pragma once

#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/core/AudioPackedDataQueue.h"
#include "kestrom/media/clip/SourceAudioRenderTarget.h"
#include "kestrom/source/AVSourceRenderQueue.h"

namespace duzevuzuve {

// Decoded sound in the timeline's format, a few chunks ahead.
class AVSourceAudioQueue : public AVSourceRenderQueue {
public:
    void pushQueue(const SeekInfo& seek, std::vector<AVFramePtr> frames, bool complete);
    void flushQueue() { sound_.clearAudio(); }
    bool hasAvailSpace() const override { return sound_.audioSize() < capacity_; }
    bool hasChunk(const SourceAudioRenderTarget& target) const {
        return sound_.audioSize() >= target.getFrameSize();
    }

    // Returns whether it took sound out.
    bool updateAudioTarget(const PlayPoint& sourcePoint, SourceAudioRenderTarget& target);

private:
    void fill(int64_t time, SourceAudioRenderTarget& target);

    AudioPackedDataQueue sound_;
    int capacity_ = 16384;  // bytes; always enough for one chunk
};

}  // namespace duzevuzuve
