#pragma once

#include <atomic>
#include <utility>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/effects/Effect.h"

namespace duzevuzuve {

// An effect that lives for a stretch of time on a clip, a track or the timeline.
//
//   keep range:    |- 3 s -|=== in ... out ===|- 1 s -|   resources may be held
//   active range:     |2 s-|=== in ... out ===|           sources get ready
//   render range:          |=== in ... out ===|           it draws
class AVCommonEffect : public Effect {
public:
    explicit AVCommonEffect(std::weak_ptr<EffectHost> host) : Effect(std::move(host)) {}

    // A point set with force stays against later calls without it.
    void setInPoint(int64_t t, bool force);
    void setOutPoint(int64_t t, bool force);
    void setInOutPoint(int64_t in, int64_t out, bool force);
    // Back to the whole length of the parent, for points that were not forced.
    void disableCustomRange();
    AVTimeRange getCustomRange() const;

    // Times the effect by its clip's range instead of its own in and out points.
    void setClipRangeMode(bool on);
    void setClipRange(int64_t start, int64_t end);

    void setEnable(bool enable) {
        enable_ = enable;
        markChanged();
        onSettingChanged(kEnableChanged);
    }
    bool isEnabled() const { return enable_; }

    // Bound effects belong to a clip's own picture chain: they run while disabled, too.
    void setBound(bool bound) { bound_ = bound; }
    bool isBound() const { return bound_; }

    // Render thread: applies new in and out points, clipped to the parent's length. Call it before
    // the questions below.
    void checkRange(int64_t parentDur);

    int64_t getEffectTime(int64_t t) const { return getEffectTimePoint(t).first; }
    int64_t getEffectDur() const { return getEffectTimePoint(0).second; }
    // The time since the effect's start and the effect's length, which is 0.1 s at least.
    std::pair<int64_t, int64_t> getEffectTimePoint(int64_t t) const;
    // From 0 at the start to 1 at the end, and beyond outside.
    double getNormEffectTime(int64_t t) const;

    bool inActiveRange(int64_t t) const {
        return selectedRange().getActivationRange().isInRange(t);
    }
    bool inRenderRange(int64_t t) const { return selectedRange().getClippedRange().isInRange(t); }
    bool inRenderRange(int64_t t0, int64_t t1) const {
        return selectedRange().getClippedRange().isIntersect(t0, t1);
    }
    // Outside the keep range: time to give up resources.
    bool inDeactiveRange(int64_t t) const {
        return !selectedRange().getRetentionRange().isInRange(t);
    }

    bool isEnableChanged() { return changed_.exchange(false); }
    void clearEnableChangeFlag() { changed_ = false; }

    void* QueryInterface(std::string_view id) override;

protected:
    // Makes a paused preview draw its frame again.
    void markChanged() { changed_ = true; }
    // In and out points that checkRange() hasn't applied yet.
    bool rangeChanged() const { return rangeDirty_; }

private:
    template <class F>
    void changeCustomRange(F f);
    AVLossyTimeRange selectedRange() const;

    std::atomic<bool> changed_ = false;
    std::atomic<bool> enable_ = true;
    std::atomic<bool> bound_ = false;

    // Under the effect's lock.
    AVTimeRangeMgr customRange_;
    bool clipRangeMode_ = false;
    std::atomic<bool> rangeDirty_ = false;  // these two haven't reached the next two yet
    AVLossyTimeRange effectRange_;
    bool followsClip_ = false;
    AVLossyTimeRange clipRange_;
};

}  // namespace duzevuzuve
