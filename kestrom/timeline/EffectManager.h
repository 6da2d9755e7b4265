#pragma once

#include <memory>
#include <shared_mutex>
#include <variant>

#include "kestrom/core/multi_inherit_enable_shared_from_this.h"
#include "kestrom/timeline/Effect.h"

namespace duzevuzuve {

class Clip;
class Timeline;
class Track;

// Whatever holds effects: their way to the timeline, track, clip or effect that they belong to.
class EffectManager : public virtual multi_inherit_enable_shared_from_this {
public:
    using Owner = std::variant<std::weak_ptr<Timeline>, std::weak_ptr<Track>, std::weak_ptr<Clip>,
                               std::weak_ptr<Effect>>;

    explicit EffectManager(Owner owner);

    // An effect of this manager wants to leave.
    virtual void removeEffectByUUID(uint32_t id) = 0;
    // A transition of this manager became longer, shorter or of another mode.
    virtual void effectDurationChanged() {}

    // Null when the manager belongs to something else than a T.
    template <class T>
    std::shared_ptr<T> getOwner() const {
        auto* owner = std::get_if<std::weak_ptr<T>>(&owner_);
        return owner ? owner->lock() : nullptr;
    }
    std::shared_ptr<Timeline> getTimeline() const { return timeline_.lock(); }

protected:
    void setEffectOwner(Effect& effect) { effect.setOwner(sharedFrom(this)); }

    const Owner owner_;
    const std::weak_ptr<Timeline> timeline_;
    mutable std::shared_mutex mutex_;  // guards which effects there are
};

}  // namespace duzevuzuve
