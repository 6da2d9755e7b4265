#pragma once

#include "kestrom/core/Export.h"

// The type names of what the template engines make, by the engine's generation; null where it
// makes none.
extern "C" {
KESTROM_API const char* getEngineEffectName(int generation);
KESTROM_API const char* getEngineFilterName(int generation);
KESTROM_API const char* getEngineSitckerName(int generation);
KESTROM_API const char* getEngineSubtitleName(int generation);
KESTROM_API const char* getEngineTemplate(int generation);
KESTROM_API const char* getEngineTransition(int generation);
}
