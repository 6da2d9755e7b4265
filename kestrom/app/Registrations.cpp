/*
 * Registers the engine's filters, effects, texts, scene engine, templates and the "vclipsticker"
 * sticker, once per process.
 */
#include "kestrom/app/Registrations.h"

#include <mutex>

#include "kestrom/effects/PictureEffects.h"
#include "kestrom/host/SpeedInterface.h"
#include "kestrom/templates/TemplateRegistrations.h"
#include "kestrom/text/TextRegistrations.h"
#include "kestrom/timeline/VideoClipSticker.h"
#include "kestrom/vfx/VlmFilterCacheImplement.h"

void registerEngine() {
    static std::once_flag once;
    // Callers that arrive during the first run wait for its end. If it throws, the next call runs
    // the whole list again.
    std::call_once(once, [] {
        duzevuzuve::registerSpeedFilters();
        duzevuzuve::registerPictureEffects();
        duzevuzuve::registerTexts();
        Vlm::registerSceneEngine();
        duzevuzuve::registerTemplates();
        duzevuzuve::StickerFactory::add<duzevuzuve::VideoClipSticker>("vclipsticker");
    });
}
