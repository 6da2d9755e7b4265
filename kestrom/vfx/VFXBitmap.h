#pragma once

#include "kestrom/core/UniqueIdHelper.h"

namespace Vlm {

// A picture that the programs of a scene read: one of the file, a canvas, or one of the host's.
struct VFXBitmap : KGL::UniqueIdHelper<VFXBitmap> {
    uint32_t texture = 0;  // its handle on the GPU; 0: none
    int slot = -1;         // the numbered place of the scene that it fills
};

}  // namespace Vlm
