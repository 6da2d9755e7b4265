#pragma once

#include <cstdint>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/MediaRenderState.h"
#include "kestrom/core/PlayPeriod.h"

namespace duzevuzuve {

// Lets the decoding of one stream follow the timeline's play point: switches it on 2 s before the
// clip, seeks it once a play period, switches it off when the play point has left. The owner locks.
//
// Play points come in the time of the source's owner, and so does the start of their period: when
// that moves, the owner was moved on the timeline, and another moment of the media is due.
class SourceStreamAutoController {
public:
    class Stream {
    public:
        virtual ~Stream() = default;
        // The timeline's period and the source's own one, whose start is the position in the clip.
        virtual void seekStream(const PlayPeriod& parent, const PlayPeriod& source,
                                bool onRenderThread) = 0;
        virtual void switchStream(bool active, bool onRenderThread) = 0;
        // Rests until it isn't told so any more, or is asked for its data.
        virtual void giveWay(bool /*rests*/) {}
    };

    void setStream(Stream* stream) { stream_ = stream; }

    const AVLossyTimeRange& getRange() const { return range_; }
    // A changed range begins a new source period at the next play point.
    void setRange(const AVLossyTimeRange& range);
    // The same for media that moved within the range.
    void beginNewPeriod() { parentPeriod_.resetPeriod(); }

    bool isActive() const { return active_; }
    void active(bool active, bool onRenderThread);
    void giveWay(bool rests) { stream_->giveWay(rests); }

    enum class Check { kFollow, kOnlyTakePeriod };
    // Rendered: the source has something for [point, point + duration), and sourcePoint tells
    // where. Available: it has nothing there. Outdated: the point belongs to an older period.
    MediaRenderStatus checkStatus(Check check, bool onRenderThread, const PlayPoint& point,
                                  int64_t duration, PlayPoint* sourcePoint);

private:
    void follow(int64_t time, bool onRenderThread);

    AVLossyTimeRange range_;
    PlayPeriod parentPeriod_;
    PlayPeriod sourcePeriod_;
    bool sought_ = false;  // in the current source period
    bool active_ = false;
    Stream* stream_ = nullptr;
};

}  // namespace duzevuzuve
