/*
 * Ties the keys "maskshape" and "venhance" to their classes in the video effect factory when
 * registerPictureEffects is called.
 */
#include "kestrom/timeline/PictureEffects.h"

#include "kestrom/timeline/EffectFactory.h"
#include "kestrom/timeline/MaskShapeEffect.h"
#include "kestrom/timeline/VideoEnhanceEffect.h"

namespace duzevuzuve {

void registerPictureEffects() {
    EffectFactory<VideoEffect>::add<MaskShapeEffect>("maskshape");
    EffectFactory<VideoEffect>::add<VideoEnhanceEffect>("venhance");
}

}  // namespace duzevuzuve
