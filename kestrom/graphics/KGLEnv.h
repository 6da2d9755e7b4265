#pragma once

#include "kestrom/core/Export.h"

// Sends the graphics layer's log lines and events the way of the engine's own.
// KestromEnvironment::initEnv() calls it.
extern "C" KESTROM_API void initKGLEnv();
