/*
 * Holds a transition's settings and its place on the track. Duration and mode are atomics and are
 * stored before the owner is told, so its new layout can read them. Range and clip are guarded by
 * the lock instead.
 */
#include "kestrom/effects/AVCommmonTransition.h"

#include "kestrom/effects/EffectManager.h"

namespace duzevuzuve {

void AVCommmonTransition::setTransitionDuration(int64_t duration) {
    duration_ = duration;
    reportTransitionDurationChanged();
}

void AVCommmonTransition::setTransitionMode(TransitionOverlayMode mode) {
    mode_ = mode;
    reportTransitionDurationChanged();
}

void AVCommmonTransition::reportTransitionDurationChanged() {
    // Without an owner the value is just kept.
    if (auto owner = getOwner()) owner->effectDurationChanged();
}

void AVCommmonTransition::setRange(int64_t start, int64_t end) {
    std::unique_lock lock(mutex_);
    range_.setRange(start, end);
}

AVLossyTimeRange AVCommmonTransition::getRange() const {
    std::shared_lock lock(mutex_);
    return range_;
}

void AVCommmonTransition::bindClip(const std::shared_ptr<Clip>& clip) {
    std::unique_lock lock(mutex_);
    boundClip_ = clip;
}

std::shared_ptr<Clip> AVCommmonTransition::getBoundClip() const {
    std::shared_lock lock(mutex_);
    // The transition doesn't keep its clip alive, so this is null once the clip is gone.
    return boundClip_.lock();
}

int AVCommmonTransition::getBindClipIndex() const {
    auto owner = getOwner();
    return owner ? owner->getClipIndexOfTransition(GetID()) : -1;
}

}  // namespace duzevuzuve
