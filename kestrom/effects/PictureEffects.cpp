#include "kestrom/effects/PictureEffects.h"

#include "kestrom/effects/EffectFactory.h"
#include "kestrom/effects/MaskShapeEffect.h"
#include "kestrom/effects/VideoEnhanceEffect.h"
#include "kestrom/effects/WaterMarkRemoveEffect.h"

namespace duzevuzuve {

void registerPictureEffects() {
    EffectFactory<VideoEffect>::add<MaskShapeEffect>("maskshape");
    EffectFactory<VideoEffect>::add<VideoEnhanceEffect>("venhance");
    EffectFactory<VideoEffect>::add<WaterMarkRemoveEffect>("wmremove");
}

}  // namespace duzevuzuve
