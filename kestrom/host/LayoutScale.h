#pragma once

#include "kestrom/core/Export.h"

// The scale of a clip that the fit (0) or cover (1) layout places; 1 for the custom one (2).
extern "C" KESTROM_API float calNoncustomLayoutScale(int mode, float canvasAspect,
                                                     float videoAspect, float rotation);
