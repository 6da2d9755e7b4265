/*
 * Resolves an effect manager's timeline once, at construction, from whichever kind of owner it was
 * given.
 */
#include "kestrom/timeline/EffectManager.h"

#include "kestrom/timeline/Clip.h"
#include "kestrom/timeline/Timeline.h"
#include "kestrom/timeline/Track.h"

namespace duzevuzuve {

namespace {

std::weak_ptr<Timeline> timelineOf(const std::weak_ptr<Timeline>& timeline) {
    return timeline;
}

template <class T>
std::weak_ptr<Timeline> timelineOf(const std::weak_ptr<T>& owner) {
    auto alive = owner.lock();
    return alive ? alive->getTimeline() : nullptr;
}

}  // namespace

// The owner must be alive here: timeline_ is const, so an owner already gone leaves it empty for
// good. It reads owner_, not the moved parameter, which needs owner_ declared first.
EffectManager::EffectManager(Owner owner)
    : owner_(std::move(owner)),
      timeline_(std::visit([](auto& owner) { return timelineOf(owner); }, owner_)) {}

}  // namespace duzevuzuve
