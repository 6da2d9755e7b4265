#include "kestrom/app/UxVideoTransition.h"

#include "kestrom/effects/VideoTransition.h"

using duzevuzuve::Effect;
using duzevuzuve::TransitionInfo;
using duzevuzuve::TransitionOverlayMode;

namespace {

// What a transition that is gone answers.
constexpr TransitionInfo kGone{.duration = 0};

TransitionInfo infoOf(Effect& effect) {
    auto* transition = effect.getVideoTransition();
    return transition ? transition->getInfo() : kGone;
}

}  // namespace

void UxVideoTransition::setTransitionDuration(int64_t duration) {
    tell([=](Effect& effect) {
        if (auto* transition = effect.getVideoTransition()) {
            transition->setTransitionDuration(duration);
        }
    });
}

int64_t UxVideoTransition::getTransitionDuration() const {
    return ask(kGone, infoOf).duration;
}

void UxVideoTransition::setTransitionMode(int mode) {
    tell([=](Effect& effect) {
        auto* transition = effect.getVideoTransition();
        if (transition && mode >= duzevuzuve::kOverlayHalfEach &&
            mode <= duzevuzuve::kOverlayStillImages) {
            transition->setTransitionMode(TransitionOverlayMode(mode));
        }
    });
}

int UxVideoTransition::getTransitionMode() const {
    return ask(kGone, infoOf).mode;
}

int UxVideoTransition::getBindClipIndex() const {
    return ask(-1, [](Effect& effect) {
        auto* transition = effect.getVideoTransition();
        return transition ? transition->getBindClipIndex() : -1;
    });
}
