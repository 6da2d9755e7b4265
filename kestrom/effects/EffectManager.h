#pragma once

#include <memory>
#include <shared_mutex>

#include "kestrom/core/AVTimeRange.h"
#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/effects/Effect.h"

namespace duzevuzuve {

class EffectHost;

// Whatever holds effects: their way to the timeline, track, clip or effect that they belong to.
class EffectManager : public virtual multi_inherit_enable_shared_from_this {
public:
    explicit EffectManager(std::weak_ptr<EffectHost> host) : host_(std::move(host)) {}

    // An effect of this manager wants to leave.
    virtual void removeEffectByUUID(uint32_t id) = 0;
    // An effect wants another position among its neighbours. Where these have no order, it stays.
    virtual void moveEffectByUUID(uint32_t id, int position) {}
    // A transition of this manager became longer, shorter or of another mode.
    virtual void effectDurationChanged() {}
    // Where on its track the clip before that transition lies; -1 when there is none.
    virtual int getClipIndexOfTransition(uint32_t id) const { return -1; }

    // A time of the clip that holds the effects as one of its media; elsewhere the same time.
    virtual int64_t getSourceTime(int64_t t) const { return t; }
    // Where that clip lies on the timeline; elsewhere the whole timeline.
    virtual AVTimeRange getPlace() const { return {}; }

    std::shared_ptr<EffectHost> getHost() const { return host_.lock(); }

protected:
    void setEffectOwner(Effect& effect) { effect.setOwner(sharedFrom(this)); }

    const std::weak_ptr<EffectHost> host_;
    mutable std::shared_mutex mutex_;  // guards which effects there are
};

}  // namespace duzevuzuve
