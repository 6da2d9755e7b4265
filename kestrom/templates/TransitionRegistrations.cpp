/*
 * Adds three transition classes to the VideoTransition factory, each under its own string key.
 * Nothing is added until registerTemplateTransitions() runs, so that has to happen before a key is
 * looked up.
 */
#include "kestrom/effects/EffectFactory.h"
#include "kestrom/templates/Engine1Transition.h"
#include "kestrom/templates/TemplateRegistrations.h"
#include "kestrom/templates/scenes/VideoEngine2Effect.h"
#include "kestrom/templates/slots/VideoEngine3Effect.h"

namespace duzevuzuve {

void registerTemplateTransitions() {
    EffectFactory<VideoTransition>::add<Engine1::Engine1Transition>("eng1trans");
    EffectFactory<VideoTransition>::add<Engine2::Engine2Transition>("eng2trans");
    EffectFactory<VideoTransition>::add<Engine3::Engine3Transition>("eng3trans");
}

}  // namespace duzevuzuve
