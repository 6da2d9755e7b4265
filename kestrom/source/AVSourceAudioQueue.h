#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "kestrom/core/AVPtr.h"
#include "kestrom/media/clip/SourceAudioRenderTarget.h"
#include "kestrom/source/AVSourceRenderQueue.h"

namespace duzevuzuve {

// Decoded sound in the timeline's format, a few chunks ahead, each frame at its place in the clip:
//
//     clip time   0 . . . . . . . . . . . . . . .
//     frames          [    ][    ]      [    ]
//     a chunk                  [====____==]        silence where no frame lies
//
// What was played stays for a while: after an edit the last chunks are asked for again.
class AVSourceAudioQueue : public AVSourceRenderQueue {
public:
    // A frame with a time, in us of the clip, lies there; one without goes on where the last ended.
    void pushQueue(const SeekInfo& seek, std::vector<AVFramePtr> frames, bool complete);
    void flushQueue();
    // All sound behind a time of the clip, without copying it. The frames tell their positions.
    std::vector<AVFramePtr> getFrom(int64_t us) const;
    bool hasAvailSpace() const override;

    // Returns whether there may be room for more.
    bool updateAudioTarget(const PlayPoint& sourcePoint, SourceAudioRenderTarget& target);

private:
    static constexpr int64_t kNowhere = INT64_MIN / 2;
    static constexpr int64_t kKeptUs = 300000;

    void fill(SourceAudioRenderTarget& target) const;

    // From here on all positions are samples from the clip's start: those of the frames, in their
    // pts, the end of the newest one, and the next one to play.
    std::deque<AVFramePtr> frames_;
    int64_t end_ = 0;
    int64_t next_ = kNowhere;
    int64_t mostAhead_ = 2048;  // always enough for one chunk
};

}  // namespace duzevuzuve
