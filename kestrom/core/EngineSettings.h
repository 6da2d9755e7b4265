#pragma once

#include <cstdint>

#include "kestrom/core/Export.h"
#include "kestrom/core/Extent2D.h"

// Process-wide settings that fit the engine to the device. The host may set them at any time.
namespace duzevuzuve {

KESTROM_API void setPreviewFps(int fps, bool forceUse);  // forced, it ignores the ceiling
KESTROM_API void setMaxPreviewFps(int fps);              // the ceiling can only be lowered
KESTROM_API int getPreviewFps();                         // at least 8

KESTROM_API void setMaxPreviewSize(KGL::Extent2D size);
KESTROM_API KGL::Extent2D getMaxPreviewSize();

KESTROM_API void setEncodeThreads(int threads);  // 0 leaves the choice to the encoder
KESTROM_API int getEncodeThreads();              // less memory means fewer threads

KESTROM_API int64_t getTotalMemory();      // bytes that the engine may count on, in use or not
KESTROM_API int64_t getAvailableMemory();  // bytes
KESTROM_API int getTotalMemoryMB();        // measured once

// The host's own log priorities, from chatty to silent.
enum app_LogPriority : int32_t {
    kAppLogDebug = 0,
    kAppLogInfo = 1,
    kAppLogWarning = 2,
    kAppLogError = 3,
    kAppLogFatal = 4,
    kAppLogPanic = 5,
};
KESTROM_API int loglevel_app_to_av(app_LogPriority priority);
KESTROM_API void setlogLevel(app_LogPriority priority);

}  // namespace duzevuzuve

// Lowers preview rate and size on devices with little memory.
extern "C" KESTROM_API void initPreviewInfo();
