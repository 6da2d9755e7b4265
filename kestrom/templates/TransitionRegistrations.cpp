#include "kestrom/effects/EffectFactory.h"
#include "kestrom/templates/Engine1Transition.h"
#include "kestrom/templates/TemplateRegistrations.h"

namespace duzevuzuve {

void registerTemplateTransitions() {
    EffectFactory<VideoTransition>::add<Engine1::Engine1Transition>("eng1trans");
}

}  // namespace duzevuzuve
