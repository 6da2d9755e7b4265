#pragma once

#include <algorithm>
#include <atomic>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/effects/Effect.h"

namespace duzevuzuve {

class Clip;

// Which of two neighbouring clips plays on beyond its trim to make room for their transition.
enum TransitionOverlayMode {
    kOverlayHalfEach = 0,
    kOverlayNext = 1,
    kOverlayPrevious = 2,
    kOverlayBoth = 3,
    kOverlayStillImages = 4,
};

struct TransitionInfo {
    int64_t duration = 2000000;
    TransitionOverlayMode mode = kOverlayStillImages;

    // How much longer a clip becomes. tail: the transition is at the clip's end, not at its start.
    int64_t getAppendDur(bool tail, bool image) const {
        int64_t d = std::max<int64_t>(duration, 0);
        switch (mode) {
            case kOverlayHalfEach:
                return d / 2;
            case kOverlayNext:
                return tail ? 0 : d;
            case kOverlayPrevious:
                return tail ? d : 0;
            case kOverlayBoth:
                return d;
            case kOverlayStillImages:
                return image ? d : 0;
        }
        return 0;
    }
};

// A transition between a clip and the next one on its track.
class AVCommmonTransition : public Effect {
public:
    explicit AVCommmonTransition(std::weak_ptr<EffectHost> host) : Effect(std::move(host)) {}

    // Both make the track lay out its clips again.
    void setTransitionDuration(int64_t duration);
    void setTransitionMode(TransitionOverlayMode mode);
    TransitionInfo getInfo() const { return {duration_, mode_}; }

    // Where the two clips overlap on the track.
    void setRange(int64_t start, int64_t end);
    AVLossyTimeRange getRange() const;

    // The clip before the transition.
    void bindClip(const std::shared_ptr<Clip>& clip);
    std::shared_ptr<Clip> getBoundClip() const;
    int getBindClipIndex() const;

private:
    void reportTransitionDurationChanged();

    std::atomic<int64_t> duration_ = TransitionInfo().duration;
    std::atomic<TransitionOverlayMode> mode_ = TransitionInfo().mode;
    AVLossyTimeRange range_;         // under the effect's lock
    std::weak_ptr<Clip> boundClip_;  // likewise
};

}  // namespace duzevuzuve
