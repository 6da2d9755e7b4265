#include "kestrom/app/Registrations.h"

#include <mutex>

#include "kestrom/media/speed/SpeedInterface.h"
#include "kestrom/timeline/PictureEffects.h"

void registerEngine() {
    static std::once_flag once;
    std::call_once(once, [] {
        duzevuzuve::registerSpeedFilters();
        duzevuzuve::registerPictureEffects();
    });
}
