#include "kestrom/templates/TemplateRegistrations.h"

#include "kestrom/effects/VideoSticker.h"
#include "kestrom/templates/Engine1SubtitleSticker.h"
#include "kestrom/templates/VideoEngine1ImageFilterEffect.h"

namespace duzevuzuve {

namespace {

auto makeEngine1(const char* type, EngineRole role) {
    return [=](std::weak_ptr<EffectHost> host) {
        return std::make_shared<Engine1::VideoEngine1Effect>(std::move(host), type, role);
    };
}

}  // namespace

void registerTemplates() {
    EffectFactory<VideoEffect>::add("engine1", makeEngine1("engine1", kEngineEffect));
    StickerFactory::add("eng1sticker", makeEngine1("eng1sticker", kEngineSticker));
    StickerFactory::add<Engine1::Engine1SubtitleSticker>("eng1stlsticker");
    EffectFactory<VideoEffect>::add<VAV::VideoEngine1ImageFilterEffect>("eng1imgfilter");
    registerTemplateTransitions();
}

}  // namespace duzevuzuve
