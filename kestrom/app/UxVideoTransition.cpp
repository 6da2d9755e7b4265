/*
 * Passes a transition's length and mode to the engine and reads them back, along with its clip
 * index. onTransition() wraps each piece of work for the "vtrans" interface; setters send it with
 * tell(), getters with ask().
 */
#include "kestrom/app/UxVideoTransition.h"

#include "kestrom/app/EffectInterface.h"
#include "kestrom/app/Numbers.h"
#include "kestrom/effects/VideoTransition.h"

using namespace duzevuzuve;

namespace {

template <class F>
auto onTransition(F f) {
    return onInterface<VideoTransition>("vtrans", f);
}

}  // namespace

void UxVideoTransition::setTransitionDuration(int64_t duration) {
    tell(onTransition(
        [=](auto& transition) { transition.setTransitionDuration(usableTime(duration)); }));
}

int64_t UxVideoTransition::getTransitionDuration() const {
    return ask(onTransition([](auto& transition) { return transition.getInfo().duration; }));
}

void UxVideoTransition::setTransitionMode(int mode) {
    // Checked before the cast, so a number outside the enum's range leaves the mode alone.
    if (mode < kOverlayHalfEach || mode > kOverlayStillImages) return;
    tell(onTransition(
        [=](auto& transition) { transition.setTransitionMode(TransitionOverlayMode(mode)); }));
}

int UxVideoTransition::getTransitionMode() const {
    // The fallback is the mode of a fresh TransitionInfo.
    return ask(int{TransitionInfo().mode},
               onTransition([](auto& transition) { return int{transition.getInfo().mode}; }));
}

int UxVideoTransition::getBindClipIndex() const {
    return ask(-1, onTransition([](auto& transition) { return transition.getBindClipIndex(); }));
}
