#pragma once

#include "kestrom/vfx/VFXSceneRenderer.h"

namespace Vlm {

// Reads its values from the payload and draws, or changes what is drawn next. A payload that ends
// too early changes nothing.
using VFXCommand = void (*)(VFXSceneRenderer& scene, VFXMemoryStream& payload);

// By the type number of the file; null for an unknown one.
VFXCommand findCommand(uint64_t type);

void drawParticleSystem(VFXSceneRenderer& scene, VFXMemoryStream& payload);
void drawTextFx(VFXSceneRenderer& scene, VFXMemoryStream& payload);

}  // namespace Vlm
