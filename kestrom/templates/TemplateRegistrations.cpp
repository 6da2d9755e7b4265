#include "kestrom/templates/TemplateRegistrations.h"

#include "kestrom/effects/EffectFactory.h"
#include "kestrom/templates/VideoEngine1ImageFilterEffect.h"

namespace duzevuzuve {

void registerTemplates() {
    EffectFactory<VideoEffect>::add<VAV::VideoEngine1ImageFilterEffect>("eng1imgfilter");
}

}  // namespace duzevuzuve
