#include "kestrom/effects/PictureEffects.h"

#include "kestrom/effects/EffectFactory.h"
#include "kestrom/effects/MaskShapeEffect.h"
#include "kestrom/effects/VideoEnhanceEffect.h"

namespace duzevuzuve {

void registerPictureEffects() {
    EffectFactory<VideoEffect>::add<MaskShapeEffect>("maskshape");
    EffectFactory<VideoEffect>::add<VideoEnhanceEffect>("venhance");
}

}  // namespace duzevuzuve
