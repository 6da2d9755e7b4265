/*
 * Enters the picture effects in the factory for VideoEffect, each class under the name that stands
 * for it, and then has the transitions registered.
 */
#include "kestrom/effects/PictureEffects.h"

#include "kestrom/effects/AdvanceMosAicEffect.h"
#include "kestrom/effects/EffectFactory.h"
#include "kestrom/effects/MaskShapeEffect.h"
#include "kestrom/effects/VideoColorAdjustEffect.h"
#include "kestrom/effects/VideoEnhanceEffect.h"
#include "kestrom/effects/VideoMattingEffect.h"
#include "kestrom/effects/VideoMoveZoomEffect.h"
#include "kestrom/effects/WaterMarkRemoveEffect.h"
#include "kestrom/effects/looks/LookEffect.h"
#include "kestrom/effects/transitions/BuiltInTransitions.h"

namespace duzevuzuve {

void registerPictureEffects() {
    EffectFactory<VideoEffect>::add<AdvanceMosAicEffect>("advancemosaic");
    // The same name stands in the effect's desc.name and in its QueryInterface(), so the three
    // have to change together.
    EffectFactory<VideoEffect>::add<MaskShapeEffect>("maskshape");
    EffectFactory<VideoEffect>::add<VideoMattingEffect>("matting");
    EffectFactory<VideoEffect>::add<VideoColorAdjustEffect>("vcoloradjust");
    EffectFactory<VideoEffect>::add<VideoEnhanceEffect>("venhance");
    EffectFactory<VideoEffect>::add<VideoMoveZoomEffect>("movezoom");
    EffectFactory<VideoEffect>::add<WaterMarkRemoveEffect>("wmremove");
    // One class serves a whole table of looks, so a new row in getPrograms() needs no line of its
    // own here.
    EffectFactory<VideoEffect>::addAll<LookEffect>(LookEffect::getPrograms());
    registerTransitions();
}

}  // namespace duzevuzuve
